#pragma once

#include <limits>
#include <optional>
#include <string_view>
#include <tuple>

#include "base/OrderedMap.h"
#include "physics/values/JsonValue.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Runtime {

using Physics::JsonValue;

/// A factory engine may already exceed some of the limits of the start-risk assessment. This keeps only what the user's
/// tune made worse, and never recommends to go further back than the factory.
class UserRiskPolicy {
public:
    /// The catalogue must outlive the policy.
    explicit UserRiskPolicy(const Tuning::TuningCatalog& catalog) : _catalog(catalog) {}

    /// The assessment of the model's tune without the issues of its factory tune: a new object, or `risk` itself when
    /// there is nothing to compare.
    JsonValue Filter(const Tuning::TuningModel& model, const JsonValue& risk);

    /// An engine as its factory built it.
    struct Baseline {
        JsonValue Risk;
        Tuning::EngineBuild Build;
        JsonValue Vehicle;
        double Redline = 0;  ///< rpm
    };
    /// Assessed at the first demand. Null for an engine that the catalogue does not know.
    const Baseline* Get(std::string_view engineId);
    /// Missing without a baseline.
    JsonValue FactoryAssessment(std::string_view engineId);
    std::size_t BaselinesComputed() const { return _baselines.Count(); }

    static bool IsWorse(std::string_view code, const JsonValue& issue, const JsonValue& stock);
    /// The number with which a text begins, else NaN.
    static double LeadingNumber(std::string_view text);

private:
    const Tuning::TuningCatalog& _catalog;
    OrderedMap<Baseline> _baselines;
    /// A tune that is never edited, so that whatever engine it selects is a factory one.
    std::optional<Tuning::TuningModel> _reference;
    /// The factory's issues with the engine, idle speed and redline that were last asked for.
    JsonValue _passed;
    std::tuple<Text, double, double> _passedWithin;
};

}  // namespace Torvane::Runtime
