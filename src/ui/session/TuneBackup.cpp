#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <unordered_set>

#include "base/Utf16.h"
#include "physics/values/Js.h"
#include "physics/values/JsonText.h"
#include "platform/system/Dates.h"
#include "platform/system/Log.h"
#include "platform/system/SystemInfo.h"
#include "tuning/model/TuningModel.h"
#include "ui/session/TuneStorage.h"

// Backups: the working tune and all named saves in one text.
namespace Torvane::UI {

using Platform::Files;
namespace Js = Physics::Js;

JsonValue TuneStorage::BuildBackup(const JsonValue& draft, const JsonValue& presets) {
    return Js::Obj()
        .Set("format", BackupFormat)
        .Set("version", 1)
        .Set("exportedAt", Platform::Dates::Utc(Platform::Dates::NowMs()))
        .Set("draft", draft)
        .Set("presets", presets);
}

std::string TuneStorage::ToText(const JsonValue& backup) { return Physics::JsonWriter::Write(backup, true); }

std::filesystem::path TuneStorage::ExportToFile(std::string_view text) const {
    const auto file = _exports / ("Torvane-调校-" + std::to_string(Platform::Dates::NowMs()) + ".json");
    Files::CreateFolder(_exports);
    Files::WriteText(file, text);
    return file;
}

Text TuneStorage::ExportLocationText() const {
    if (Platform::SystemInfo::Current().Kind == Platform::SystemKind::Ios) return "“文件” App › 我的 iPhone › Torvane";
    return _exports.string();
}

std::vector<Files::Entry> TuneStorage::ImportCandidates() const {
    try {
        std::vector<Files::Entry> files = Files::List(_exports);
        std::erase_if(files, [](const Files::Entry& file) { return file.Path.extension() != ".json" || file.Length == 0; });
        std::ranges::stable_sort(files, std::ranges::greater(), &Files::Entry::Written);
        return files;
    } catch (const std::exception& fault) {
        Platform::Log::Warning("TuneStorage: cannot list " + _exports.string() + ": " + fault.what());
        return {};
    }
}

bool TuneStorage::ValidTune(const JsonValue& tune) {
    const JsonValue values = tune["values"];
    return tune["engineType"].IsString() && values.IsObject() && std::ranges::all_of(values.Values(), Js::NumberIsFinite);
}

TuneStorage::Backup TuneStorage::ParseBackup(std::string_view text) {
    if (text.size() > MaxBackupBytes)
        throw std::runtime_error("调校文件过大，限制为 " + std::to_string(MaxBackupBytes >> 20) + " MiB");
    const auto refuse = [] { return std::runtime_error("这不是可读取的Torvane调校备份"); };
    JsonValue backup;
    try {
        backup = Physics::JsonReader::Parse(Js::TrimJs(text), false);
    } catch (const std::exception&) {
        throw refuse();
    }
    if (ValidTune(backup)) return {backup, {}};
    const JsonValue version = backup["version"], presets = backup["presets"];
    const bool readable = Js::Is(backup, "format", BackupFormat) && version.IsNumber() && version.Number() == 1 &&
                          ValidTune(backup["draft"]) && presets.IsArray() && std::ranges::all_of(presets.Items(), ValidTune);
    if (!readable) throw refuse();
    return {backup["draft"], presets.Items()};
}

int TuneStorage::MergeImported(const std::vector<JsonValue>& imported) {
    const auto nameOf = [](const JsonValue& preset) { return Js::Str(preset["name"]).value_or("").Str(); };
    std::unordered_set<std::string> taken;
    for (const JsonValue& preset : _presets) taken.insert(nameOf(preset));
    for (const JsonValue& preset : imported) {
        std::string base = Tuning::TuningModel::PresetName(nameOf(preset)).Str();
        if (base.empty()) base = "导入调校";
        std::string name = base;
        // The suffix must fit into the longest name.
        for (int k = 1; !taken.insert(name).second; ++k)
            name = std::string(Utf16Cut(base, 22)) + "（导入" + std::to_string(k) + "）";
        const JsonValue copy = preset.DeepClone();
        copy.Set("name", name);
        _presets.push_back(copy);
    }
    return static_cast<int>(imported.size());
}

}  // namespace Torvane::UI
