#pragma once

#include <array>

#include "ui/kit/SegmentedControl.h"
#include "ui/session/LifetimeRow.h"
#include "ui/session/TuneSession.h"

namespace Torvane::Runtime {
struct DamageFrame;
}

namespace Torvane::UI {

/// Whether and how fast the engine wears, what its wearing parts are made of, and how they are now.
class LifetimeCard : public Element {
public:
    explicit LifetimeCard(TuneSession& session);

    void Refresh();
    /// What the running simulation says of wear.
    void Live();

private:
    struct Part {
        Label* Name;
        SegmentedControl* Material;
    };

    void AddRepairs();
    void ShowWear(const Runtime::DamageFrame& damage);

    TuneSession& _session;
    LifetimeRow* _life;
    Label* _timer;
    Label* _wear;
    SegmentedControl* _speed;
    std::array<Part, 3> _parts;
};

}  // namespace Torvane::UI
