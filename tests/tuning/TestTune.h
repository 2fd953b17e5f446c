#pragma once

#include "physics/values/Js.h"
#include "tuning/ErrorOf.h"
#include "tuning/catalogue/DeliveredCatalog.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Tuning {

/// A new tune with this engine.
inline TuningModel DefaultTune(const Text& engine = "v8") {
    TuningModel model = TuningModel::CreateDefault(DeliveredCatalog());
    if (engine != model.State.EngineType) model.SelectEngine(engine);
    return model;
}

}  // namespace Torvane::Tuning
