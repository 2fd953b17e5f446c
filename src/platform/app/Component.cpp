#include "platform/app/Component.h"

#include "platform/system/Log.h"

namespace Torvane::Platform {

void Component::SetEnabled(bool enabled) {
    _enabled = enabled;
    if (_created) TellEnabled();
}

void Component::TellEnabled() {
    if (_told == _enabled) return;
    _told = _enabled;
    Call("EnabledChanged", [this] { EnabledChanged(_told); });
}

void Component::Report(std::string_view moment, std::string_view fault) {
    std::string line = Name.Str() + ": " + std::string(moment) + " failed: " + std::string(fault);
    if (line == _lastReport) return;
    Log::Error(line);
    _lastReport = std::move(line);
}

}  // namespace Torvane::Platform
