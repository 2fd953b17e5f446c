#pragma once

#include <optional>

#include "base/Text.h"

namespace Torvane::Tuning {

/// One bounded, stepped number that behaves exactly like a browser's range input: limits, step and value are texts, and
/// every proposal is brought onto the grid that starts at the minimum, in exact decimals.
class RangeControl {
public:
    /// An absent limit or step takes the browser's default: 0, 100, 1. The step "any" has no grid.
    RangeControl(Text id, std::optional<Text> min, std::optional<Text> max, std::optional<Text> step,
                 std::optional<Text> defaultValue);

    const Text& Id() const { return _id; }
    const std::optional<Text>& Min() const { return _min; }
    const std::optional<Text>& Max() const { return _max; }
    const std::optional<Text>& Step() const { return _step; }

    /// The value that was set, or else the default, in the limits and on the grid.
    const Text& Value() const { return _value; }
    double Number() const { return _number; }
    /// A value was set, so that the control no longer follows its default.
    bool HasDirtyValue() const { return _dirty; }

    void SetValue(std::string_view text);
    void SetValue(double number);
    void SetMin(double number);
    void SetMax(double number);
    void SetStep(Text step);

    /// The value that the control would take for this proposal; the middle of the range when it is no number.
    Text Sanitize(std::string_view proposed) const;

private:
    void Store(Text value);
    void Resanitize();

    Text _id;
    std::optional<Text> _min, _max, _step, _defaultValue;
    bool _dirty = false;
    Text _value;
    double _number = 0;
};

}  // namespace Torvane::Tuning
