#pragma once

#include "ui/kit/Ui.h"

namespace Torvane::Runtime {
struct SimFrame;
}

namespace Torvane::UI {

/// What keeps the car from driving on until it is repaired, for as long as that is so; empty where all is whole.
Text WhatIsBroken(const Runtime::SimFrame& frame);

/// One large word over the road, for as long as it holds.
class RaceBanner : public Label {
public:
    RaceBanner() : Label(Text(), "rs-banner") { Show({}); }

    enum class Look : std::uint8_t { Plain, Bad, Good, Count, Go };
    /// An empty text hides it.
    void Show(const Text& text, Look look = Look::Plain);
};

/// A message that goes by itself.
class RaceNotice : public Label {
public:
    RaceNotice() : Label(Text(), "rs-notice") { Clear(); }

    void Say(const Text& text);
    void Clear();
    void Tick(float seconds);

private:
    float _seconds = 0;
};

}  // namespace Torvane::UI
