#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// ECMAScript's operators and built-ins over JSON values; a missing value is its `undefined`.
namespace Js {

double Num(const JsonValue& v);
double Num(const JsonValue& obj, std::string_view key);
/// The text of a String value only.
std::optional<Text> Str(const JsonValue& v);
/// The number of a Number value only.
std::optional<double> Number(const JsonValue& v);
Text ToStr(const JsonValue& v);
inline bool Truthy(const JsonValue& v) { return v.Truthy(); }
inline bool Truthy(const JsonValue& obj, std::string_view key) { return obj.Get(key).Truthy(); }
bool Is(const JsonValue& v, std::string_view s);
bool Is(const JsonValue& obj, std::string_view key, std::string_view s);
inline bool IsNullish(const JsonValue& v) { return v.IsMissing() || v.IsNull(); }
/// a || b
double OrNum(const JsonValue& a, double b);
/// a ?? b
double CoalesceNum(const JsonValue& a, double b);
bool NumberIsFinite(const JsonValue& v);
bool NumberIsInteger(const JsonValue& v);
bool NumberIsSafeInteger(const JsonValue& v);
std::string NumStr(double x);
/// Exact on the binary value, ties up in magnitude, a small negative value keeps its sign.
std::string ToFixed(double x, int digits);
/// The shortest of 15 or 17 digits that reads back, with an exponent like "1E+21".
std::string Fmt(double x);
std::string Stringify(const JsonValue& v);
std::string_view TrimJs(std::string_view s);
bool IsJsWhitespace(std::uint32_t c);

inline JsonValue Obj() { return JsonValue::NewObject(); }
inline JsonValue Arr() { return JsonValue::NewArray(); }
inline JsonValue N(double x) { return x; }
inline JsonValue S(std::optional<Text> text) { return text; }
inline JsonValue B(bool flag) { return flag; }
JsonValue NumArray(std::span<const double> numbers);
inline JsonValue NumArray(std::initializer_list<double> numbers) { return NumArray(std::span(numbers.begin(), numbers.size())); }
JsonValue StrArray(std::span<const Text> texts);
inline JsonValue StrArray(std::initializer_list<Text> texts) { return StrArray(std::span(texts.begin(), texts.size())); }
/// {...a, ...b}: members are shared, not copied.
JsonValue Spread(std::initializer_list<JsonValue> parts);
/// Object.assign
const JsonValue& Assign(const JsonValue& target, const JsonValue& source);
inline JsonValue Clone(const JsonValue& v) { return v.DeepClone(); }
/// obj[key] = undefined, as stored data has it.
inline void SetUndefined(const JsonValue& obj, std::string_view key) { obj.Remove(key); }

}  // namespace Js

/// The way to read and write fields of a record; a whole record with the physics' MemberReader, which uses them.
namespace J {

// The member, or what is given where there is none of this kind
double NumberOr(const JsonValue& o, std::string_view k, double absent);
bool BoolOr(const JsonValue& o, std::string_view k, bool absent);
Text TextOr(const JsonValue& o, std::string_view k, Text absent = {});

// These convert a member of another kind.
/// NaN for a missing or null member.
double N(const JsonValue& o, std::string_view k);
std::optional<double> NOpt(const JsonValue& o, std::string_view k);
bool B(const JsonValue& o, std::string_view k);
std::optional<bool> BOpt(const JsonValue& o, std::string_view k);
std::optional<Text> S(const JsonValue& o, std::string_view k);

// An absent value leaves the object as it is.
void Opt(const JsonValue& o, Text k, const std::optional<double>& value);
void Opt(const JsonValue& o, Text k, const std::optional<bool>& value);
void Opt(const JsonValue& o, Text k, const std::optional<Text>& value);
/// An absent number is written as null.
void Nullable(const JsonValue& o, Text k, const std::optional<double>& value);

}  // namespace J

}  // namespace Torvane::Physics

namespace Torvane::Tuning {
namespace Js = Physics::Js;
}
