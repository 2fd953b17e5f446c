#pragma once

#include <exception>
#include <memory>
#include <string>
#include <vector>

#include "platform/system/Log.h"
#include "platform/ui/ElementPrivate.h"
#include "platform/ui/Panel.h"
#include "platform/ui/PanelEvents.h"
#include "platform/ui/PanelLayout.h"
#include "platform/ui/PanelStyles.h"

namespace Torvane::Platform {

struct Panel::Private {
    Private(Panel& panel, TextLayoutFunction layOutText) : LayOutText(layOutText), Styles(panel), Layout(panel), Events(panel) {}

    TextLayoutFunction LayOutText;
    int PixelWidth = 0, PixelHeight = 0;
    float Scale = 1;
    Text OwnClipboard;
    /// The changed elements of a frame; kept between frames for its memory.
    std::vector<std::shared_ptr<Element>> Changed;

    Panel::Styles Styles;
    Panel::Layout Layout;
    Panel::Events Events;

    /// False when the system refuses the text.
    bool Copy(const std::function<void(const Text&)>& write, Text text) {
        OwnClipboard = std::move(text);
        try {
            if (write) write(OwnClipboard);
            return true;
        } catch (const std::exception& fault) {
            Log::Warning("Interface: the clipboard takes no text: " + std::string(fault.what()));
            return false;
        }
    }
    Text Paste(const std::function<Text()>& read) const { return read ? read() : OwnClipboard; }
};

}  // namespace Torvane::Platform
