#include "physics/simulation/DamageRecords.h"

namespace Torvane::Physics {

void DamageRecords::Use(const Text& engineType) {
    const auto find = [&]<class Record>(std::shared_ptr<Record>& present, JsKeyedMap<Record>& all) {
        present = all.Get(engineType);
        if (!present) all.Set(engineType, present = std::make_shared<Record>());
        present->Repair();
    };
    find(Engine, Engines);
    find(Gearbox, Gearboxes);
}

}  // namespace Torvane::Physics
