#pragma once

#include <memory>

#include "physics/values/JsonValue.h"
#include "ui/kit/Modal.h"

namespace Torvane::UI {

class DriveController;

/// Lists what is risky about a tune before its engine starts. The user corrects it, goes back to the workshop, or starts
/// anyway.
struct RiskDialog {
    static std::shared_ptr<Modal> Create(DriveController& controller, const Physics::JsonValue& risk);
};

}  // namespace Torvane::UI
