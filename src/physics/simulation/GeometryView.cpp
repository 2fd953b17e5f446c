#include "physics/simulation/GeometryView.h"

namespace Torvane::Physics {

JsonValue GeometryView::ToJson() const {
    JsonValue json = Config->Source.IsObject() ? Config->Source.DeepClone() : JsonValue::NewObject();
    if (Config->IsRotary())
        json.Set("rotorTipSpeedMs", RotorTipSpeedMs);
    else
        json.Set("meanPistonSpeedMs", MeanPistonSpeedMs);
    return json;
}

GeometryView GeometryView::FromJson(const JsonValue& v) {
    const auto config = std::make_shared<const GeometryConfig>(GeometryConfig::Bind(v.DeepClone()));
    return {config, config->MeanPistonSpeedMs, config->RotorTipSpeedMs};
}

}  // namespace Torvane::Physics
