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
    const std::optional<Text>& DefaultValue() const { return _defaultValue; }
    // By themselves they leave a value that was set as it is, see Resanitize.
    void Min(std::optional<Text> min) { Change(_min, std::move(min)); }
    void Max(std::optional<Text> max) { Change(_max, std::move(max)); }
    void Step(std::optional<Text> step) { Change(_step, std::move(step)); }
    void DefaultValue(std::optional<Text> value) { Change(_defaultValue, std::move(value)); }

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
    /// Takes texts that were saved, as they are. Without a value the control follows its default again.
    void Restore(std::optional<Text> min, std::optional<Text> max, std::optional<Text> step, const std::optional<Text>& value);
    /// Brings the value into the limits and onto the grid.
    void Resanitize();

    /// The value that the control would take for this proposal; the middle of the range when it is no number.
    Text Sanitize(std::string_view proposed) const;

private:
    void Change(std::optional<Text>& field, std::optional<Text> text);
    void Store(Text value);

    Text _id;
    std::optional<Text> _min, _max, _step, _defaultValue;
    bool _dirty = false;
    Text _value;
    double _number = 0;
};

}  // namespace Torvane::Tuning
