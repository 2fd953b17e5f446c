#pragma once

#include <filesystem>

#include "platform/system/Files.h"
#include "ui/session/TuneStorage.h"

namespace Torvane::UI {

/// The session's files in a folder of their own, which goes with this.
struct TempStorage {
    std::filesystem::path Root;

    TempStorage() {
        std::string name = std::filesystem::temp_directory_path() / "torvane-test-XXXXXX";
        Root = ::mkdtemp(name.data());
        TuneStorage::RootOverride = Root;
    }
    ~TempStorage() {
        TuneStorage::RootOverride.clear();
        std::filesystem::remove_all(Root);
    }

    std::filesystem::path Data(const char* file) const { return Root / "data" / file; }
    void Write(const char* file, std::string_view text) const {
        Platform::Files::CreateFolder(Root / "data");
        Platform::Files::WriteBytes(Data(file), text);
    }
    std::string Read(const char* file) const { return Platform::Files::ReadText(Data(file)); }
};

}  // namespace Torvane::UI
