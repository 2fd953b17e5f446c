#pragma once

#include <optional>
#include <vector>

#include "physics/values/Js.h"
#include "physics/values/JsKeyedMap.h"

namespace Torvane::Physics {

// The JSON form of a state record. The record lists its members once, in a static function template that the
// writer and the reader visit:
//
//     template <class Self, class Visitor>
//     void StopCoastState::Members(Self& self, Visitor& member) {
//         member("startRpm", self.StartRpm);
//         member.IfPresent("failure", self.Failure);
//     }

/// An absent value is written as null by a plain visit; IfPresent leaves it out, and an empty text, too.
struct MemberWriter {
    JsonValue Object = JsonValue::NewObject();

    template <class T>
    void operator()(Text key, const T& value) {
        if constexpr (requires { value.ToJson(); })
            Object.Set(std::move(key), value.ToJson());
        else
            Object.Set(std::move(key), value);
    }
    template <class Record>
    requires requires(const Record& r) { r.ToJson(); }
    void operator()(Text key, const std::optional<Record>& record) {
        Object.Set(std::move(key), record ? record->ToJson() : JsonValue::Null);
    }
    template <class Record>
    void operator()(Text key, const JsKeyedMap<Record>& records) {
        const JsonValue object = JsonValue::NewObject();
        for (const auto& [name, record] : records.InJsOrder()) object.Set(name, record->ToJson());
        Object.Set(std::move(key), object);
    }
    template <class Record>
    void operator()(Text key, const std::vector<Record>& records) {
        const JsonValue array = JsonValue::NewArray();
        for (const Record& record : records) array.Add(record.ToJson());
        Object.Set(std::move(key), array);
    }
    template <class T>
    void IfPresent(Text key, const std::optional<T>& value) {
        if (value) (*this)(std::move(key), *value);
    }
    void IfTrue(Text key, bool flag) {
        if (flag) Object.Set(std::move(key), true);
    }
    void IfPresent(Text key, const Text& value) {
        if (!value.Empty()) Object.Set(std::move(key), value);
    }
};

/// Members that are no objects are skipped.
template <class Record>
JsKeyedMap<Record> ReadMap(const JsonValue& object) {
    JsKeyedMap<Record> records;
    if (!object.IsObject()) return records;
    for (const auto& [name, value] : object.Properties())
        if (value.IsObject()) records.Set(name, std::make_shared<Record>(Record::FromJson(value)));
    return records;
}

/// A missing or null number reads as NaN, a missing flag as false, a missing text as empty; optional ones as absent.
struct MemberReader {
    const JsonValue& Object;

    void operator()(std::string_view key, double& value) { value = J::N(Object, key); }
    void operator()(std::string_view key, bool& value) { value = J::B(Object, key); }
    void operator()(std::string_view key, Text& value) { value = J::S(Object, key).value_or(Text()); }
    void operator()(std::string_view key, std::optional<double>& value) { value = J::NOpt(Object, key); }
    void operator()(std::string_view key, std::optional<bool>& value) { value = J::BOpt(Object, key); }
    void operator()(std::string_view key, std::optional<Text>& value) { value = J::S(Object, key); }
    template <class Record>
    requires requires(const JsonValue& v) { Record::FromJson(v); }
    void operator()(std::string_view key, Record& record) { record = Record::FromJson(Object.Get(key)); }
    template <class Record>
    requires requires(const JsonValue& v) { Record::FromJson(v); }
    void operator()(std::string_view key, std::optional<Record>& record) {
        const JsonValue value = Object.Get(key);
        record = Js::IsNullish(value) ? std::nullopt : std::optional(Record::FromJson(value));
    }
    template <class Record>
    void operator()(std::string_view key, JsKeyedMap<Record>& records) {
        records = ReadMap<Record>(Object.Get(key));
    }
    template <class Record>
    void operator()(std::string_view key, std::vector<Record>& records) {
        records.clear();
        if (const JsonValue array = Object.Get(key); array.IsArray())
            for (const JsonValue& item : array.Items()) records.push_back(Record::FromJson(item));
    }
    template <class T>
    void IfPresent(std::string_view key, T& value) {
        (*this)(key, value);
    }
    void IfTrue(std::string_view key, bool& flag) { (*this)(key, flag); }
};

template <class Record>
JsonValue WriteMembers(const Record& record) {
    MemberWriter writer;
    Record::Members(record, writer);
    return writer.Object;
}

template <class Record>
Record ReadMembers(const JsonValue& object) {
    Record record;
    MemberReader reader{object};
    Record::Members(record, reader);
    return record;
}

}  // namespace Torvane::Physics
