#include "platform/ui/ClassNames.h"

#include <unordered_map>
#include <vector>

#include "base/Text.h"

namespace Torvane::Platform {
namespace {

struct Table {
    std::unordered_map<Text, ClassId, TextHash, std::equal_to<>> Ids;
    std::vector<Text> Names;
};

Table& Classes() {
    static Table table;
    return table;
}

}  // namespace

ClassId ClassIdOf(std::string_view name) {
    Table& classes = Classes();
    if (const auto found = classes.Ids.find(name); found != classes.Ids.end()) return found->second;
    const auto id = static_cast<ClassId>(classes.Names.size());
    classes.Names.emplace_back(name);
    classes.Ids.emplace(classes.Names.back(), id);
    return id;
}

std::string_view ClassNameOf(ClassId id) { return Classes().Names[id]; }

}  // namespace Torvane::Platform
