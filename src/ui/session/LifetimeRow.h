#pragma once

#include "tuning/model/TuneState.h"
#include "ui/kit/SwitchRow.h"

namespace Torvane::UI {

/// Whether the engine wears.
class LifetimeRow : public SwitchRow {
public:
    LifetimeRow() : SwitchRow("寿命与损坏") {}

    void Refresh(const Tuning::TuneState& tune) {
        Show(tune.LifetimeSimulationEnabled, tune.LifetimeSimulationEnabled ? Text("开启后会模拟引擎、变速箱和离合器的磨损与故障")
                                             : tune.RiskOverrideActive ? Text("你已无视风险：本次运行仍会累计真实损坏")
                                                                       : Text("关闭时不会累计损耗或触发机械故障"));
    }
};

}  // namespace Torvane::UI
