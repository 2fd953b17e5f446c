#pragma once

#include <optional>
#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

class TuningCatalog;
struct EngineBuild;

using Physics::JsonValue;

/// Makes engines that run from library records, which hold published figures only: the figures laid over a built-in
/// engine of the same kind, with a torque curve through the published peaks.
namespace CatalogModelFactory {

/// Adds an engine for every complete record of the catalogue's library.
void Install(TuningCatalog& catalog);

/// The id of the built-in engine to start from.
Text SelectBaseProfile(const JsonValue& record, bool appExtras);

/// Throws a TuningError for a record without the figures that an engine needs.
JsonValue CreateCatalogModel(const JsonValue& record, const JsonValue& baseProfile, const EngineBuild& baseBuild,
                             const JsonValue& baseGeometry, const JsonValue& baseInduction, const JsonValue& baseTransmission,
                             bool appExtras);

Text CatalogModelId(const JsonValue& record);
/// A record's power in kW; none without a value or with an unknown unit.
std::optional<double> PowerKw(const JsonValue& power);
/// An engine speed stands as a number, as [from, to] or as {"rpm": number}. Missing or null without one.
JsonValue RpmValue(const JsonValue& value);

}  // namespace CatalogModelFactory

}  // namespace Torvane::Tuning
