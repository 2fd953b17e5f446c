#pragma once

#include "platform/app/Component.h"
#include "ui/kit/Modal.h"

namespace Torvane::UI {

/// All that the app shows while it is open already: two of them would overwrite each other's tunes. It ends by itself.
class SecondWindow : public Platform::Component {
public:
    static constexpr char Message[] = "Torvane 已经在另一个窗口里打开了。";

    SecondWindow() : Component("SecondWindow") {}

protected:
    void Started() override;
};

}  // namespace Torvane::UI
