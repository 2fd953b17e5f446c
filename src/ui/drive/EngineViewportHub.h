#pragma once

#include "base/Event.h"

namespace Torvane::UI {

class EngineViewport;

/// Knows the viewport that stands in the interface, for whoever has no page at hand.
class EngineViewportHub {
public:
    /// The viewport that shows the engine; null without one.
    static EngineViewport* Active() { return _active; }
    static void SetActive(EngineViewport* viewport) {
        if (viewport == _active) return;
        _active = viewport;
        ActiveChanged(viewport);
    }

    static inline Event<EngineViewport*> ActiveChanged;

private:
    static inline EngineViewport* _active = nullptr;
};

}  // namespace Torvane::UI
