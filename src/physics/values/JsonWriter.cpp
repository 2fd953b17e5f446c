#include "physics/values/JsMath.h"
#include "physics/values/JsonText.h"

namespace Torvane::Physics {

namespace {

class Writer {
public:
    explicit Writer(bool indent) : _indent(indent) {}

    void Value(const JsonValue& value, int depth) {
        if (value.IsMissing()) {
            _out += "null";
            return;
        }
        switch (value.Kind()) {
            case JsonKind::Null: _out += "null"; break;
            case JsonKind::Bool: _out += value.Bool() ? "true" : "false"; break;
            case JsonKind::Number: Number(value.Number()); break;
            case JsonKind::String: Quoted(value.String()); break;
            case JsonKind::Array: Array(value, depth); break;
            case JsonKind::Object: Object(value, depth); break;
        }
    }

    std::string Take() { return std::move(_out); }

private:
    void Number(double number) {
        if (!JsMath::IsFinite(number)) {
            _out += "null";
            return;
        }
        char text[JsMath::NumberTextSize];
        _out.append(text, JsMath::WriteNumber(number, text));
    }

    void NewLine(int depth) {
        if (!_indent) return;
        _out += '\n';
        _out.append(static_cast<std::size_t>(depth) * 2, ' ');
    }

    void Array(const JsonValue& array, int depth) {
        _out += '[';
        bool first = true;
        for (const JsonValue& item : array.Items()) {
            if (!first) _out += ',';
            first = false;
            NewLine(depth + 1);
            Value(item, depth + 1);
        }
        if (!first) NewLine(depth);
        _out += ']';
    }

    void Object(const JsonValue& object, int depth) {
        _out += '{';
        bool first = true;
        const auto& keys = object.Keys();
        const auto& values = object.Values();
        for (std::size_t i = 0; i < keys.size(); ++i) {
            if (!first) _out += ',';
            first = false;
            NewLine(depth + 1);
            Quoted(keys[i]);
            _out += _indent ? ": " : ":";
            Value(values[i], depth + 1);
        }
        if (!first) NewLine(depth);
        _out += '}';
    }

    void Quoted(std::string_view text) {
        static constexpr char Digits[] = "0123456789abcdef";
        _out += '"';
        std::size_t plain = 0;
        for (std::size_t i = 0; i < text.size(); ++i) {
            const auto c = static_cast<unsigned char>(text[i]);
            // A lone surrogate has no place in a UTF-8 file: it is escaped and reads back as it was.
            const bool surrogate = c == 0xED && i + 2 < text.size() && static_cast<unsigned char>(text[i + 1]) >= 0xA0;
            if (c >= 0x20 && c != '"' && c != '\\' && !surrogate) continue;
            _out.append(text.substr(plain, i - plain));
            std::uint32_t unit = c;
            if (surrogate) {
                unit = 0xD000u | (static_cast<unsigned char>(text[i + 1]) & 0x3Fu) << 6 |
                       (static_cast<unsigned char>(text[i + 2]) & 0x3Fu);
                i += 2;
            }
            plain = i + 1;
            switch (unit) {
                case '"': _out += "\\\""; break;
                case '\\': _out += "\\\\"; break;
                case '\b': _out += "\\b"; break;
                case '\f': _out += "\\f"; break;
                case '\n': _out += "\\n"; break;
                case '\r': _out += "\\r"; break;
                case '\t': _out += "\\t"; break;
                default:
                    _out += "\\u";
                    for (int shift = 12; shift >= 0; shift -= 4) _out += Digits[unit >> shift & 15];
            }
        }
        _out.append(text.substr(plain));
        _out += '"';
    }

    bool _indent;
    std::string _out;
};

}  // namespace

std::string JsonWriter::Write(const JsonValue& value, bool indent) {
    Writer writer(indent);
    writer.Value(value, 0);
    return writer.Take();
}

}  // namespace Torvane::Physics
