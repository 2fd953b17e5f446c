#include "physics/values/Js.h"

#include <algorithm>
#include <charconv>

#include "physics/values/JsMath.h"
#include "physics/values/JsonText.h"
#include "physics/values/WhiteSpace.h"

namespace Torvane::Physics {

namespace Js {

double Num(const JsonValue& v) { return v ? v.ToNumber() : JsMath::NaN; }
double Num(const JsonValue& obj, std::string_view key) { return Num(obj.Get(key)); }

std::optional<Text> Str(const JsonValue& v) {
    if (!v.IsString()) return {};
    return v.String();
}

std::optional<double> Number(const JsonValue& v) {
    if (!v.IsNumber()) return {};
    return v.Number();
}

Text ToStr(const JsonValue& v) {
    if (v.IsMissing()) return "undefined";
    switch (v.Kind()) {
        case JsonKind::Null: return "null";
        case JsonKind::Bool: return v.Bool() ? Text("true") : Text("false");
        case JsonKind::Number: return JsMath::NumberToString(v.Number());
        case JsonKind::String: return v.String();
        case JsonKind::Object: return "[object Object]";
        case JsonKind::Array: break;
    }
    std::string joined;
    bool first = true;
    for (const JsonValue& item : v.Items()) {
        if (!first) joined += ',';
        first = false;
        if (!IsNullish(item)) joined += ToStr(item).View();
    }
    return joined;
}

bool Is(const JsonValue& v, std::string_view s) { return v.IsString() && v.String() == s; }
bool Is(const JsonValue& obj, std::string_view key, std::string_view s) { return Is(obj.Get(key), s); }
double OrNum(const JsonValue& a, double b) { return a.Truthy() ? a.ToNumber() : b; }
double CoalesceNum(const JsonValue& a, double b) { return IsNullish(a) ? b : a.ToNumber(); }
bool NumberIsFinite(const JsonValue& v) { return v.IsNumber() && JsMath::IsFinite(v.Number()); }
bool NumberIsInteger(const JsonValue& v) { return v.IsNumber() && JsMath::IsInteger(v.Number()); }
bool NumberIsSafeInteger(const JsonValue& v) { return NumberIsInteger(v) && std::fabs(v.Number()) <= 9007199254740991.0; }
std::string NumStr(double x) { return JsMath::NumberToString(x); }

std::string ToFixed(double x, int digits) {
    if (x != x) return "NaN";
    const double magnitude = std::fabs(x);
    if (magnitude >= 1e21) return JsMath::NumberToString(x);
    // Every double ends after 1074 decimals, so that this text is exact and can be rounded as a text. The last
    // decimal that counts lies 52 binary places below the leading one.
    int exponent = 0;
    std::frexp(magnitude, &exponent);
    const int exact = std::clamp(53 - exponent, 0, 1074);
    char buffer[1200];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, magnitude, std::chars_format::fixed, exact);
    std::string text = JsMath::RoundDecimalText(std::string_view(buffer, result.ptr), digits);
    return x < 0 ? "-" + text : text;
}

std::string Fmt(double x) {
    if (!JsMath::IsFinite(x)) return JsMath::NumberToString(x);
    char buffer[32];
    const auto write = [&](int digits) {
        return std::string_view(buffer, std::to_chars(buffer, std::end(buffer), x, std::chars_format::general, digits).ptr);
    };
    std::string text(write(15));
    if (JsMath::StringToNumber(text) != x) text = write(17);
    std::ranges::replace(text, 'e', 'E');
    return text;
}

std::string Stringify(const JsonValue& v) { return v ? JsonWriter::Write(v, false) : "undefined"; }
bool IsJsWhitespace(std::uint32_t c) { return IsCommonWhiteSpace(c) || c == 0xFEFF; }
std::string_view TrimJs(std::string_view s) { return TrimWhiteSpace(s, IsJsWhitespace); }

JsonValue NumArray(std::span<const double> numbers) {
    JsonValue array = Arr();
    for (const double number : numbers) array.Add(number);
    return array;
}

JsonValue StrArray(std::span<const Text> texts) {
    JsonValue array = Arr();
    for (const Text& text : texts) array.Add(text);
    return array;
}

JsonValue Spread(std::initializer_list<JsonValue> parts) {
    JsonValue result = Obj();
    for (const JsonValue& part : parts) Assign(result, part);
    return result;
}

const JsonValue& Assign(const JsonValue& target, const JsonValue& source) {
    for (const auto& [key, value] : source.Properties()) target.Set(key, value);
    return target;
}

}  // namespace Js

namespace J {

double NumberOr(const JsonValue& o, std::string_view k, double absent) { return Js::Number(o.Get(k)).value_or(absent); }

bool BoolOr(const JsonValue& o, std::string_view k, bool absent) {
    const JsonValue value = o.Get(k);
    return value.IsBool() ? value.Bool() : absent;
}

Text TextOr(const JsonValue& o, std::string_view k, Text absent) { return Js::Str(o.Get(k)).value_or(std::move(absent)); }

double N(const JsonValue& o, std::string_view k) { return NOpt(o, k).value_or(JsMath::NaN); }

std::optional<double> NOpt(const JsonValue& o, std::string_view k) {
    const JsonValue value = o.Get(k);
    if (Js::IsNullish(value)) return {};
    return value.ToNumber();
}

bool B(const JsonValue& o, std::string_view k) { return o.Get(k).Truthy(); }

std::optional<bool> BOpt(const JsonValue& o, std::string_view k) {
    const JsonValue value = o.Get(k);
    if (Js::IsNullish(value)) return {};
    return value.Truthy();
}

std::optional<Text> S(const JsonValue& o, std::string_view k) {
    const JsonValue value = o.Get(k);
    if (value.IsBool() || value.IsNumber() || value.IsString()) return Js::ToStr(value);
    return {};
}

void Opt(const JsonValue& o, Text k, const std::optional<double>& value) {
    if (value) o.Set(std::move(k), *value);
}
void Opt(const JsonValue& o, Text k, const std::optional<bool>& value) {
    if (value) o.Set(std::move(k), *value);
}
void Opt(const JsonValue& o, Text k, const std::optional<Text>& value) {
    if (value) o.Set(std::move(k), *value);
}
void Nullable(const JsonValue& o, Text k, const std::optional<double>& value) { o.Set(std::move(k), value); }

}  // namespace J

}  // namespace Torvane::Physics
