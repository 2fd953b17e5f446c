#include "platform/system/Settings.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <exception>
#include <map>
#include <optional>
#include <string>
#include <variant>

#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/system/Log.h"

namespace Torvane::Platform {

namespace {

using Value = std::variant<std::int32_t, float, Text>;
using Values = std::map<std::string, Value, std::less<>>;

std::optional<Values> loaded;
/// They hold everything that the file holds.
bool complete = false;
bool changed = false;
std::uint32_t version = 0;

std::filesystem::path File() { return Folders::Settings() / "settings.txt"; }

/// A line is `name = 1`, `name = 0.5` or `name = "text"`; in texts \\, \" and \n stand for what would end them.
std::string Written(const Value& value) {
    if (const auto* text = std::get_if<Text>(&value)) {
        std::string line = "\"";
        for (const char c : text->View()) {
            if (c == '\\' || c == '"') line += '\\';
            c == '\n' ? line += "\\n" : line += c;
        }
        return line + '"';
    }
    char buffer[32];
    const auto* number = std::get_if<float>(&value);
    const auto end = number ? std::to_chars(buffer, std::end(buffer), *number)
                            : std::to_chars(buffer, std::end(buffer), std::get<std::int32_t>(value));
    std::string line(buffer, end.ptr);
    // A float stays one without its decimals.
    if (number && line.find_first_of(".en") == std::string::npos) line += ".0";
    return line;
}

std::optional<Value> Read(std::string_view line) {
    const char* end = line.data() + line.size();
    if (line.size() >= 2 && line.front() == '"' && line.back() == '"') {
        std::string text;
        for (std::size_t i = 1; i + 1 < line.size(); ++i) {
            if (line[i] != '\\')
                text += line[i];
            else if (++i + 1 < line.size())
                text += line[i] == 'n' ? '\n' : line[i];
            else
                return {};
        }
        return Text(text);
    }
    std::int32_t whole = 0;
    if (const auto read = std::from_chars(line.data(), end, whole); read.ec == std::errc() && read.ptr == end) return whole;
    float number = 0;
    if (const auto read = std::from_chars(line.data(), end, number);
        read.ec == std::errc() && read.ptr == end && std::isfinite(number))
        return number;
    return {};
}

Values Load() {
    Values values;
    complete = false;
    if (!Files::Exist(File())) return values;
    std::string content;
    try {
        content = Files::ReadText(File());
        complete = true;
    } catch (const std::exception& fault) {
        Log::Warning(std::string("Settings: ") + fault.what());
    }
    int faulty = 0;
    for (std::string_view rest = content; !rest.empty();) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        const std::string_view line = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (line.empty()) continue;
        const std::size_t equals = line.find(" = ");
        const auto value = equals == std::string_view::npos ? std::nullopt : Read(line.substr(equals + 3));
        if (value)
            values.insert_or_assign(std::string(line.substr(0, equals)), *value);
        else
            ++faulty;
    }
    if (faulty > 0) Log::Warning("Settings: " + std::to_string(faulty) + " unreadable lines in " + File().string());
    return values;
}

Values& All() {
    if (!loaded) loaded = Load();
    return *loaded;
}

template <class T>
T Get(std::string_view key, const T& absent) {
    const auto found = All().find(key);
    const T* value = found == All().end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : absent;
}

void Set(std::string_view key, Value value) {
    const auto found = All().find(key);
    if (found != All().end() && found->second == value) return;
    changed = true;
    if (found == All().end())
        All().emplace(std::string(key), std::move(value));
    else
        found->second = std::move(value);
}

}  // namespace

std::int32_t Settings::GetInt(std::string_view key, std::int32_t absent) { return Get(key, absent); }
float Settings::GetFloat(std::string_view key, float absent) { return Get(key, absent); }
Text Settings::GetText(std::string_view key, const Text& absent) { return Get(key, absent); }
void Settings::SetInt(std::string_view key, std::int32_t value) { Set(key, value); }
void Settings::SetFloat(std::string_view key, float value) { Set(key, value); }
void Settings::SetText(std::string_view key, Text value) { Set(key, std::move(value)); }

void Settings::Save() {
    if (!changed) return;
    if (!complete) {
        // The file may hold what the disk didn't give at first use.
        Values stored = Load();
        stored.merge(*loaded);
        loaded = std::move(stored);
        if (complete) ++version;
    }
    std::string content;
    for (const auto& [key, value] : All()) content += key + " = " + Written(value) + '\n';
    try {
        Files::WriteText(File(), content);
        changed = false;
        complete = true;
    } catch (const std::exception& fault) {
        Log::Warning(std::string("Settings: not saved: ") + fault.what());
    }
}

std::uint32_t Settings::Version() { return version; }

void Settings::Reload() {
    ++version;
    loaded.reset();
    changed = false;
}

}  // namespace Torvane::Platform
