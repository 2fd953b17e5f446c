#include "tuning/model/RangeControl.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>

#include "physics/values/JsMath.h"

namespace Torvane::Tuning {

namespace JsMath = Physics::JsMath;

namespace {

using Wide = __int128;

constexpr int MostDecimals = 28;
constexpr int MostDigits = 37;  // of a Wide, with room for one more step

Wide PowerOfTen(int exponent) {
    Wide power = 1;
    while (exponent-- > 0) power *= 10;
    return power;
}

Wide DivideRounded(Wide value, Wide divisor) {
    const Wide half = divisor / 2, quotient = value / divisor, rest = value % divisor;
    const Wide size = rest < 0 ? -rest : rest;
    return size > half || (size == half && divisor % 2 == 0) ? quotient + (value < 0 ? -1 : 1) : quotient;
}

/// A decimal number: digits × 10^exponent.
struct Decimal {
    Wide Digits = 0;
    int Exponent = 0;

    int Decimals() const { return Digits == 0 ? 0 : std::clamp(-Exponent, 0, MostDecimals); }
    /// Digits before the point.
    int WholeDigits() const {
        int digits = Exponent;
        for (Wide rest = Digits; rest != 0; rest /= 10) ++digits;
        return Digits == 0 ? 0 : std::max(0, digits);
    }
    /// In units of 10^-decimals, digits beyond them rounded away.
    Wide In(int decimals) const {
        const int shift = Exponent + decimals;
        if (shift >= 0) return Digits == 0 ? 0 : Digits * PowerOfTen(shift);
        return shift < -MostDigits ? 0 : DivideRounded(Digits, PowerOfTen(-shift));
    }
};

Decimal ToDecimal(double value) {
    // The text of a double holds the shortest digits that mean it: "0.1", "60.199999999999996", "1e-7".
    char text[JsMath::NumberTextSize];
    const char* end = text + JsMath::WriteNumber(std::clamp(value, -7.9e28, 7.9e28), text);
    Decimal result;
    bool fraction = false;
    const char* at = text;
    for (; at < end && *at != 'e'; ++at) {
        if (*at == '.') fraction = true;
        if (*at < '0' || *at > '9') continue;
        result.Digits = result.Digits * 10 + (*at - '0');
        if (fraction) --result.Exponent;
    }
    if (at < end) {
        int exponent = 0;
        std::from_chars(at + (at[1] == '+' ? 2 : 1), end, exponent);
        result.Exponent += exponent;
    }
    if (value < 0) result.Digits = -result.Digits;
    return result;
}

/// A valid number as HTML defines it: no plus sign, white space or bare point.
std::optional<Decimal> ParseDecimal(std::string_view text) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    if (text.empty() || !(isDigit(text[0]) || text[0] == '-' || text[0] == '.') || text.back() == '.') return {};
    if (!std::ranges::all_of(text, [&](char c) { return isDigit(c) || std::string_view("+-.eE").find(c) != text.npos; }))
        return {};
    const std::optional<double> value = JsMath::ParseDecimal(text);
    if (!value || !JsMath::IsFinite(*value)) return {};
    return ToDecimal(*value);
}

std::optional<Decimal> ParseDecimal(const std::optional<Text>& text) { return text ? ParseDecimal(text->View()) : std::nullopt; }

std::string ToText(Wide units, int decimals) {
    std::string digits;
    for (Wide rest = units < 0 ? -units : units; rest != 0 || static_cast<int>(digits.size()) <= decimals; rest /= 10)
        digits.insert(digits.begin(), static_cast<char>('0' + static_cast<int>(rest % 10)));
    if (decimals > 0) digits.insert(digits.end() - decimals, '.');
    return units < 0 ? "-" + digits : digits;
}

}  // namespace

RangeControl::RangeControl(Text id, std::optional<Text> min, std::optional<Text> max, std::optional<Text> step,
                           std::optional<Text> defaultValue)
    : _id(std::move(id)),
      _min(std::move(min)),
      _max(std::move(max)),
      _step(std::move(step)),
      _defaultValue(std::move(defaultValue)) {
    Resanitize();
}

void RangeControl::SetValue(std::string_view text) {
    _dirty = true;
    Store(Sanitize(text));
}

void RangeControl::SetValue(double number) { SetValue(JsMath::NumberToString(number)); }

void RangeControl::SetMin(double number) {
    _min = JsMath::NumberToString(number);
    Resanitize();
}

void RangeControl::SetMax(double number) {
    _max = JsMath::NumberToString(number);
    Resanitize();
}

void RangeControl::SetStep(Text step) {
    _step = std::move(step);
    Resanitize();
}

void RangeControl::Restore(std::optional<Text> min, std::optional<Text> max, std::optional<Text> step,
                           const std::optional<Text>& value) {
    _min = std::move(min);
    _max = std::move(max);
    _step = std::move(step);
    _dirty = value.has_value();
    if (value)
        Store(*value);
    else
        Resanitize();
}

void RangeControl::Change(std::optional<Text>& field, std::optional<Text> text) {
    field = std::move(text);
    if (!_dirty) Resanitize();
}

void RangeControl::Store(Text value) {
    _value = std::move(value);
    _number = JsMath::StringToNumber(_value);
}

void RangeControl::Resanitize() { Store(Sanitize(_dirty ? _value : _defaultValue.value_or(""))); }

Text RangeControl::Sanitize(std::string_view proposed) const {
    const std::optional<Decimal> min = ParseDecimal(_min), value = ParseDecimal(proposed);
    const Decimal low = min.value_or(Decimal{}), high = ParseDecimal(_max).value_or(Decimal{100});
    const Decimal base = min ? *min : ParseDecimal(_defaultValue).value_or(Decimal{});
    Decimal step = ParseDecimal(_step).value_or(Decimal{1});
    if (step.Digits <= 0) step = {1};
    const auto lower = [](char c) { return static_cast<char>(c | 0x20); };
    const bool anyStep = _step && std::ranges::equal(_step->View(), std::string_view("any"), {}, lower);

    // One unit for all of them makes the rest whole numbers. One more decimal holds the middle of the range.
    const std::array all = {low, high, base, step, value.value_or(low)};
    int decimals = 0, whole = 0;
    for (const Decimal& number : all) {
        decimals = std::max(decimals, number.Decimals() + 1);
        whole = std::max(whole, number.WholeDigits());
    }
    decimals = std::min(decimals, MostDigits - whole);

    const Wide minimum = low.In(decimals), gridStart = base.In(decimals), stride = step.In(decimals);
    Wide maximum = high.In(decimals);
    if (maximum < minimum) maximum = std::max(minimum, Decimal{100}.In(decimals));
    const Wide inRange = value ? std::max(minimum, std::min(value->In(decimals), maximum)) : minimum + (maximum - minimum) / 2;
    Wide result = inRange;
    if (!anyStep && stride > 0) {
        Wide snapped = DivideRounded(inRange - gridStart, stride) * stride + gridStart;
        if (snapped > maximum)
            snapped -= stride;
        else if (snapped < minimum)
            snapped += stride;
        if (snapped >= minimum && snapped <= maximum) result = snapped;
    }
    return JsMath::NumberToString(JsMath::StringToNumber(ToText(result, decimals)));
}

}  // namespace Torvane::Tuning
