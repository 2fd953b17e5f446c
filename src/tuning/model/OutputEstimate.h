#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "physics/simulation/EngineOutput.h"
#include "physics/simulation/Induction.h"
#include "tuning/engine/TuningSwitches.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Tuning {

/// The predicted output at one speed and throttle.
struct EstimatedOutput : Physics::EngineOutput {
    std::optional<double> KnockDeg;  ///< of an openly tuned engine, where tuning is realistic

    JsonValue ToJson() const;
};

/// What a tune delivers, in a closed form. It reads the tune once, so that a sweep over many speeds is cheap, and holds
/// as long as the tune is not changed.
class OutputEstimate {
public:
    /// Layers that a calibration leaves out to measure what they do.
    struct Layers {
        bool Calibration = true;
        bool Realism = true;
    };
    explicit OutputEstimate(const TuningModel& model) : OutputEstimate(model, Layers{}) {}
    OutputEstimate(const TuningModel& model, Layers layers);

    double IdleRpm() const { return _idle; }
    double RedlineRpm() const { return _redline; }
    /// The speed is kept between idle and the redline.
    EstimatedOutput At(double rpm, double throttleArea) const;

private:
    struct EngineTorque {
        double TorqueNm = 0;
        double AirKgS = 0;
        double EgtC = 0;
        std::optional<double> KnockDeg;
    };
    EngineTorque OpenTorque(double rpm, double fraction, double throttle, double mapKpa) const;
    EngineTorque PresetTorque(double rpm, double fraction, double throttle, double mapKpa) const;
    double HeatFactor(double floor) const;
    double FaultTorqueFactor(double fraction) const;

    const TuneState& _state;
    const TuningSwitches& _behavior;
    const JsonValue _profile;
    const Text _id, _character;
    const EngineBuild& _build;
    const bool _open;
    const bool _realism;
    const Physics::GeometryConfig _geometry;
    const Physics::InductionConfig _induction;
    const DamageSummary _damage;
    const double _idle, _redline;
    const double _efficiency, _maxTorqueNm;
    const Text _header, _exhaust;
    const double _factoryHeatingValue;  ///< MJ/kg
    const std::vector<double>* _calibration = nullptr;
    double _octaneDeficit = 0;
    std::vector<std::pair<double, double>> _torqueCurve;
    std::optional<Physics::InductionSwap> _swap;
};

}  // namespace Torvane::Tuning
