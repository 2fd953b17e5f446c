#pragma once

#include <vector>

#include "ui/drive/DialGauge.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

class DynoCurveCache;

/// All dials of the drive page, wherever they stand: gives them scales that suit the engine, and their values.
class GaugeBoard {
public:
    explicit GaugeBoard(const DriveController& controller) : _controller(controller) {}

    /// Makes the dials of a group, the small ones each in a cell of its own.
    void Build(GaugeGroup group, Element& parent);
    const std::vector<DialGauge*>& All() const { return _gauges; }

    /// The curve may be missing: scales that depend on it then stay as they are.
    void Tick(const DynoCurveCache* dyno, float dt, const Rect& view);

private:
    DialGauge* Of(GaugeSource source) const;
    void FollowFuel(double capacity);
    void FollowEngine(const EngineInfo& engine, const DynoCurveCache* dyno);
    void ScaleBoost(DialGauge& gauge, double maxBoostBar) const;
    void ScaleSpeed(DialGauge& gauge, double bound) const;
    void ScaleByPeaks(double peakTorque, double peakKw) const;

    const DriveController& _controller;
    std::vector<DialGauge*> _gauges;
    // What the scales were made for
    int _engineVersion = -1, _dynoVersion = -1;
    double _fuelCapacity = -1;
};

}  // namespace Torvane::UI
