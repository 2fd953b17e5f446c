#include "platform/system/Folders.h"

#include <cstdlib>
#include <fstream>
#include <string>

namespace fs = std::filesystem;

namespace Torvane::Platform {

namespace {

fs::path moved;

fs::path FromEnvironment(const char* variable) {
    const char* value = std::getenv(variable);
    return value && *value == '/' ? fs::path(value) : fs::path();
}

fs::path Home() {
    const fs::path home = FromEnvironment("HOME");
    return home.empty() ? fs::temp_directory_path() : home;
}

/// Made if need be; a folder that can't be made shows itself when something is written there.
fs::path Made(fs::path folder) {
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    return folder;
}

fs::path Own(const char* variable, const char* belowHome, const char* name) {
    if (!moved.empty()) return Made(moved / name);
    fs::path base = FromEnvironment(variable);
    if (base.empty()) base = Home() / belowHome;
    return Made(base / "torvane");
}

/// The desktop notes the user's folders as lines like XDG_DOCUMENTS_DIR="$HOME/Documents".
fs::path NotedDocuments() {
    fs::path config = FromEnvironment("XDG_CONFIG_HOME");
    if (config.empty()) config = Home() / ".config";
    std::ifstream file(config / "user-dirs.dirs");
    const std::string key = "XDG_DOCUMENTS_DIR=\"", home = "$HOME/";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(key) || !line.ends_with('"')) continue;
        const std::string value = line.substr(key.size(), line.size() - key.size() - 1);
        return value.starts_with(home) ? Home() / value.substr(home.size()) : fs::path(value);
    }
    return Home() / "Documents";
}

fs::path FindData() {
    // Test programs stand below the folder that has the data.
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path();
    for (fs::path folder = program; folder != folder.root_path(); folder = folder.parent_path())
        if (fs::is_directory(folder / "data/styles")) return folder / "data";
    return program / "data";
}

}  // namespace

const fs::path& Folders::Data() {
    static const fs::path data = FindData();
    return data;
}

fs::path Folders::Persistent() { return Own("XDG_DATA_HOME", ".local/share", "data"); }
fs::path Folders::Settings() { return Own("XDG_CONFIG_HOME", ".config", "settings"); }

std::optional<fs::path> Folders::Documents() {
    if (!moved.empty()) return Made(moved / "documents");
    const fs::path documents = NotedDocuments();
    std::error_code ignored;
    if (!fs::is_directory(documents, ignored)) return {};
    return documents;
}

fs::path Folders::Temporary() { return Made(moved.empty() ? fs::temp_directory_path() / "torvane" : moved / "temporary"); }

void Folders::MoveTo(fs::path root) { moved = std::move(root); }

}  // namespace Torvane::Platform
