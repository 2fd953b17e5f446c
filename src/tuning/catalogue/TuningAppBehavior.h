#pragma once

#include "physics/values/JsonValue.h"
#include "tuning/engine/TuningSwitches.h"

namespace Torvane::Tuning {

using Physics::JsonValue;

/// The switches with what they correct in the data files.
class TuningAppBehavior : public TuningSwitches {
public:
    /// Every switch off.
    static TuningAppBehavior Web() { return {}; }
    /// Every switch on.
    static TuningAppBehavior App();
    /// At least one switch is on.
    bool Any() const;

    static constexpr double BrakeForceMin = 40;        ///< %
    static constexpr double BrakeForceMax = 160;       ///< %
    static constexpr double BrakeForceStandard = 100;  ///< %

    // Both files, then each engine that is made from a library record, are corrected in place before anything reads them.
    void ApplyDataOverrides(const JsonValue& tables) const;
    void ApplyLibraryOverrides(const JsonValue& library) const;
    void ApplyCatalogModelOverrides(const JsonValue& record, const JsonValue& model) const;

    /// Sets one number of a profile.
    static void Patch(const JsonValue& profile, const Text& key, double value) { profile.Set(key, value); }
    /// Keeps the profile's stock value of this key as it stood in the file, for MapWebStock.
    static void RememberWebStock(const JsonValue& profile, const Text& key);
    /// Takes saved values that are the file's uncorrected stock values to the corrected ones. A geometry setting of an old
    /// tune (legacyGeometry) holds the stroke only.
    static JsonValue MapWebStock(const JsonValue& factoryProfile, const JsonValue& saved, bool legacyGeometry);
};

}  // namespace Torvane::Tuning
