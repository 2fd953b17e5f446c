#pragma once

#include <memory>

#include "visuals/engine/model/EngineModel.h"

namespace Torvane::Visuals::EngineModelBuilder {

/// The whole 3D engine. The detail, 0 to 1, scales the number of sides of round parts.
std::unique_ptr<EngineModel> Build(const EngineVisualSpec& spec, float detail);

/// The sides of a round part that has n at full detail; even, and at least 8.
int Seg(float detail, int n);

}  // namespace Torvane::Visuals::EngineModelBuilder
