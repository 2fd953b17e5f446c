#pragma once

#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Torvane::Platform {

/// Rules in a plain subset of CSS; the more exact one wins, then the later one. "px" are points.
///
/// Selectors: `.a`, `.a.b`, `.a .b`, `.a > .b`, `*`, lists with commas; `:hover` (never on disabled elements),
/// `:disabled` (also by an ancestor), `:root`.
/// Variables stand in `:root` before their first use: `--accent: #ff8a1f;`, then `var(--accent)`.
///
/// Unlike CSS, everything is a flex box in a column, sizes include padding and border, and text doesn't wrap unless
/// `white-space: normal` says so.
///
/// Properties: display (flex, none), position (relative, absolute), flex-direction, flex-wrap, flex, flex-grow,
/// flex-shrink, flex-basis, align-items, align-self, justify-content, gap, row-gap, column-gap, width, height, min-…,
/// max-…, inset, left, top, right, bottom, margin, padding (px only), overflow, border, border-width, border-color and
/// the same for one side, border-radius and for one corner (border-top-left-radius), background, background-color,
/// box-shadow (one, outside, soft), opacity, visibility, translate, scale, rotate, transform-origin, color, font-size,
/// font-weight, font-variant-numeric (tabular-nums), letter-spacing (em), line-height (a number), text-align,
/// vertical-align (top, middle, bottom: of a text in its box), white-space, text-overflow (ellipsis), transition
/// (opacity, background-color and a time).
/// Colours: #rgb, #rrggbb, #rrggbbaa, rgb(255 138 31 / 13%), transparent, white, black; a background may be
/// linear-gradient(180deg, from, to).
class StyleSheet {
public:
    struct Fault {
        int Line;
        std::string Reason;
    };

    /// What is faulty is reported and left out, the rest holds.
    static std::shared_ptr<const StyleSheet> Parse(std::string_view text, std::vector<Fault>& faults);
    /// All files as one sheet, in this order. Faults and missing files are logged.
    static std::shared_ptr<const StyleSheet> Load(std::span<const std::filesystem::path> files);

    struct Rules;
    std::shared_ptr<const Rules> Parsed;
};

}  // namespace Torvane::Platform
