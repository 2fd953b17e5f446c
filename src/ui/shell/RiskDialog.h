#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "physics/values/JsonValue.h"
#include "ui/kit/Modal.h"

namespace Torvane::UI {

class DriveController;

/// Lists what is risky about a tune before its engine starts. The user corrects it, goes back to the workshop, or starts
/// anyway.
struct RiskDialog {
    static std::shared_ptr<Modal> Create(DriveController& controller, const Physics::JsonValue& risk);
    /// A member's text or number; empty for anything else.
    static std::string Str(const Physics::JsonValue& object, std::string_view key);
};

}  // namespace Torvane::UI
