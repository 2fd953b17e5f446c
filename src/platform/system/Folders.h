#pragma once

#include <filesystem>
#include <optional>

namespace Torvane::Platform {

/// Where the app's files lie. The user's folders are made when they are asked for.
struct Folders {
    /// Delivered with the app, beside the program.
    static const std::filesystem::path& Data();
    /// What the app keeps for the user.
    static std::filesystem::path Persistent();
    static std::filesystem::path Settings();
    /// The user's documents; some devices have no such folder.
    static std::optional<std::filesystem::path> Documents();
    static std::filesystem::path Temporary();

    /// Puts all but the delivered files below this folder, so that tests leave the user's own alone.
    static void MoveTo(std::filesystem::path root);
};

}  // namespace Torvane::Platform
