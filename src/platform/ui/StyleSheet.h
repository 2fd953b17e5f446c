#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Torvane::Platform {

/// Rules in a plain subset of CSS: classes, several on one element, descendants and children, `:hover`, `:disabled`,
/// `:focus`, variables, short transitions. A faulty rule is reported and left out, the rest holds.
class StyleSheet {
public:
    struct Fault {
        int Line;
        std::string Reason;
    };

    static std::shared_ptr<const StyleSheet> Parse(std::string_view text, std::vector<Fault>& faults);

    struct Rules;
    std::shared_ptr<const Rules> Parsed;
};

}  // namespace Torvane::Platform
