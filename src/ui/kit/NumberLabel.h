#pragma once

#include <optional>
#include <string_view>
#include <unordered_map>

#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A number of which every part has its own style: prefix, whole part, decimals, unit. It writes only what changes.
class NumberLabel : public Element {
public:
    explicit NumberLabel(const std::optional<Text>& unit = {}, std::string_view classes = {},
                         const std::optional<Text>& prefix = {});

    void SetValue(double value, int decimals = 0, bool group = false);
    /// Shows a value with a "+" where it isn't negative.
    void SetSigned(double value, int decimals = 0);
    void SetText(const Text& text) { Show(text, {}); }
    /// The unit is hidden with it.
    void SetDash();

    // Null without one
    Label* PrefixLabel() const { return _prefix; }
    Label* UnitLabel() const { return _unit; }

    /// Whole parts that got a "+", by themselves.
    static std::unordered_map<Text, Text> PlusCache;

private:
    void Show(const Text& integer, const Text& fraction);

    Label* _prefix = nullptr;
    Label* _integer = nullptr;
    Label* _fraction = nullptr;
    Label* _unit = nullptr;
};

}  // namespace Torvane::UI
