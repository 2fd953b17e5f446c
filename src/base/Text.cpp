#include "base/Text.h"

#include <cstring>
#include <limits>
#include <new>
#include <stdexcept>

namespace Torvane {

namespace {

// The count stands directly before the characters of a counted text.
struct Header {
    std::atomic<std::uint32_t> Count{1};
};

Header* HeaderOf(const char* data) { return std::launder(reinterpret_cast<Header*>(const_cast<char*>(data) - sizeof(Header))); }

}  // namespace

Text::Text(std::string_view text) {
    if (text.empty()) return;
    if (text.size() > std::numeric_limits<std::uint32_t>::max() - 64) throw std::length_error("Text too long");
    char* block = static_cast<char*>(::operator new(sizeof(Header) + text.size() + 1));
    new (block) Header;
    char* characters = block + sizeof(Header);
    std::memcpy(characters, text.data(), text.size());
    characters[text.size()] = 0;
    _data = characters;
    _size = static_cast<std::uint32_t>(text.size());
    _counted = true;
}

void Text::Retain() noexcept { HeaderOf(_data)->Count.fetch_add(1, std::memory_order_relaxed); }

void Text::Release() noexcept {
    Header* header = HeaderOf(_data);
    if (header->Count.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    header->~Header();
    ::operator delete(header);
}

}  // namespace Torvane
