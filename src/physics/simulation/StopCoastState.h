#pragma once

#include <optional>

#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// The engine running down after a stop or a failure.
struct StopCoastState {
    bool Active = false;  ///< the engine runs down; the rest is empty otherwise
    double Session = 0;
    double StartedAt = 0;         ///< ms
    double StartRpm = 0;          ///< rpm
    bool Closing = false;         ///< the owner was asked to close the engine
    std::optional<bool> Failure;  ///< true after an engine failure

    JsonValue ToJson() const;
    static StopCoastState FromJson(const JsonValue& v);
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

}  // namespace Torvane::Physics
