#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

namespace Torvane {

/// RGBA, the upper row first; it is saved without its alpha. Throws when the file can't be written.
void SavePng(const std::filesystem::path& file, int width, int height, std::span<const std::uint8_t> pixels);

}  // namespace Torvane
