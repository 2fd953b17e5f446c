#pragma once

namespace Torvane::Platform {

/// One picture's worth of Dear ImGui, over everything else. Between Begin and End anybody may call it.
class DebugPanels {
public:
    DebugPanels();
    ~DebugPanels();
    DebugPanels(const DebugPanels&) = delete;
    DebugPanels& operator=(const DebugPanels&) = delete;

    void Begin(float seconds);
    void End();
};

}  // namespace Torvane::Platform
