#include "ui/shell/Styles.h"

#include "platform/system/Folders.h"

namespace Torvane::UI {

std::shared_ptr<const Platform::StyleSheet> LoadStyles() {
    std::vector<std::filesystem::path> files;
    // Pages build on the common parts.
    for (const char* name : {"base", "kit", "drive", "charts", "workshop", "race", "shell"})
        files.push_back(Platform::Folders::Data() / "styles" / (std::string(name) + ".css"));
    return Platform::StyleSheet::Load(files);
}

}  // namespace Torvane::UI
