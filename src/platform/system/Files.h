#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace Torvane::Platform {

/// Whole files. Failures are exceptions that say in the user's language what is wrong with which file.
struct Files {
    /// UTF-8, without a byte-order mark. What is no valid character is replaced, also in writing.
    static std::string ReadText(const std::filesystem::path& file);
    static std::string ReadBytes(const std::filesystem::path& file);
    // These replace the file as a whole: after a failure, or a loss of power, the old one still stands.
    static void WriteText(const std::filesystem::path& file, std::string_view text);
    static void WriteBytes(const std::filesystem::path& file, std::string_view content);

    struct Entry {
        std::filesystem::path Path;
        std::uint64_t Length = 0;
        std::chrono::system_clock::time_point Written;
    };
    /// The files directly in a folder; none when there is no such folder.
    static std::vector<Entry> List(const std::filesystem::path& folder);

    static bool Exist(const std::filesystem::path& file);
    static void CreateFolder(const std::filesystem::path& folder);
    /// An existing target is replaced.
    static void Copy(const std::filesystem::path& from, const std::filesystem::path& to);
    static void Move(const std::filesystem::path& from, const std::filesystem::path& to);
    /// Nothing happens when there is no such file.
    static void Delete(const std::filesystem::path& file);

    /// False when another running app has claimed this folder; else it is ours until we end. One that is just ending is
    /// waited for.
    static bool Claim(const std::filesystem::path& folder);
};

}  // namespace Torvane::Platform
