#pragma once

#include <exception>
#include <string>

#include "physics/values/Js.h"
#include "tuning/catalogue/DeliveredCatalog.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Tuning {

/// A new tune with this engine.
inline TuningModel DefaultTune(const Text& engine = "v8") {
    TuningModel model = TuningModel::CreateDefault(DeliveredCatalog());
    if (engine != model.State.EngineType) model.SelectEngine(engine);
    return model;
}

/// The message with which this fails; empty when it doesn't.
template <class Action>
std::string ErrorOf(Action action) {
    try {
        action();
    } catch (const std::exception& error) {
        return error.what();
    }
    return {};
}

}  // namespace Torvane::Tuning
