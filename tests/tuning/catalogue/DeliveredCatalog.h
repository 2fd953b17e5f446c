#pragma once

#include <fstream>
#include <iterator>
#include <memory>
#include <string>

#include "tuning/catalogue/TuningCatalog.h"

namespace Torvane::Tuning {

inline std::string ReadDataFile(const Text& name) {
    std::ifstream file(TORVANE_TESTS "/../data/" + name.Str(), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// The catalogue of the files that the app is delivered with, loaded once.
inline const TuningCatalog& DeliveredCatalog() {
    static const std::unique_ptr<const TuningCatalog> catalog = TuningCatalog::Load(
        ReadDataFile(TuningCatalog::TablesFile), ReadDataFile(TuningCatalog::LibraryFile), TuningAppBehavior::App());
    return *catalog;
}

}  // namespace Torvane::Tuning
