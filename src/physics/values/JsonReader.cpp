#include <algorithm>
#include <array>
#include <stdexcept>

#include "base/Utf16.h"
#include "physics/values/JsMath.h"
#include "physics/values/JsonText.h"

namespace Torvane::Physics {

namespace {

void AppendUtf8(std::string& out, std::uint32_t code) {
    if (code < 0x80) {
        out += static_cast<char>(code);
    } else if (code < 0x800) {
        out += static_cast<char>(0xC0 | code >> 6);
        out += static_cast<char>(0x80 | (code & 0x3F));
    } else if (code < 0x10000) {
        out += static_cast<char>(0xE0 | code >> 12);
        out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (code & 0x3F));
    } else {
        out += static_cast<char>(0xF0 | code >> 18);
        out += static_cast<char>(0x80 | (code >> 12 & 0x3F));
        out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (code & 0x3F));
    }
}

// A lone surrogate is kept in its three-byte form; a low one joins the high one that stands before it.
void AppendCodeUnit(std::string& out, std::uint32_t unit) {
    const std::size_t size = out.size();
    if (unit >= 0xDC00 && unit < 0xE000 && size >= 3 && static_cast<unsigned char>(out[size - 3]) == 0xED &&
        (static_cast<unsigned char>(out[size - 2]) & 0xF0) == 0xA0) {
        const std::uint32_t high =
            0xD000 | (static_cast<unsigned char>(out[size - 2]) & 0x3F) << 6 | (static_cast<unsigned char>(out[size - 1]) & 0x3F);
        out.resize(size - 3);
        AppendUtf8(out, 0x10000 + ((high - 0xD800) << 10) + (unit - 0xDC00));
        return;
    }
    AppendUtf8(out, unit);
}

class Parser {
public:
    Parser(std::string_view text, bool reviveInfinity) : _text(text), _reviveInfinity(reviveInfinity) {}

    JsonValue Whole() {
        SkipWhiteSpace();
        JsonValue value = Value();
        SkipWhiteSpace();
        if (!AtEnd()) Fail("Unexpected trailing characters");
        return value;
    }

private:
    bool AtEnd() const { return _pos >= _text.size(); }

    [[noreturn]] void Fail(std::string_view message, std::size_t extraUnits = 0) const {
        throw std::runtime_error("JSON: " + std::string(message) + " at offset " +
                                 std::to_string(Utf16Length(_text.substr(0, _pos)) + extraUnits));
    }

    void SkipWhiteSpace() {
        while (!AtEnd() && (_text[_pos] == ' ' || _text[_pos] == '\n' || _text[_pos] == '\r' || _text[_pos] == '\t')) ++_pos;
    }

    JsonValue Value() {
        if (AtEnd()) Fail("Unexpected end");
        const char c = _text[_pos];
        switch (c) {
            case '{': return Nested(&Parser::Object);
            case '[': return Nested(&Parser::Array);
            case '"': {
                const std::string_view text = String();
                if (_reviveInfinity && text == "__Infinity") return JsMath::Infinity;
                if (_reviveInfinity && text == "__-Infinity") return -JsMath::Infinity;
                return Text(text);
            }
            case 't': return Literal("true", JsonValue::True);
            case 'f': return Literal("false", JsonValue::False);
            case 'n': return Literal("null", JsonValue::Null);
            default: break;
        }
        if (c == '-' || (c >= '0' && c <= '9')) return Number();
        const std::size_t length = Utf8SequenceLength(static_cast<unsigned char>(c));
        Fail("Unexpected character '" + std::string(_text.substr(_pos, length)) + "'");
    }

    JsonValue Nested(JsonValue (Parser::*read)()) {
        if (_depth == JsonReader::MaxDepth) Fail("Nested too deeply");
        ++_depth;
        JsonValue value = (this->*read)();
        --_depth;
        return value;
    }

    JsonValue Literal(std::string_view literal, const JsonValue& value) {
        if (_text.substr(_pos, literal.size()) != literal) Fail("Expected " + std::string(literal));
        _pos += literal.size();
        return value;
    }

    // The next separator or closing character; true when the container goes on.
    bool Continues(char close, std::string_view unterminated, std::string_view expected) {
        SkipWhiteSpace();
        if (AtEnd()) Fail(unterminated);
        const char c = _text[_pos];
        if (c != ',' && c != close) Fail(expected, 1);
        ++_pos;
        return c == ',';
    }

    JsonValue Object() {
        JsonValue object = JsonValue::NewObject();
        ++_pos;
        SkipWhiteSpace();
        if (!AtEnd() && _text[_pos] == '}') {
            ++_pos;
            return object;
        }
        do {
            SkipWhiteSpace();
            if (AtEnd() || _text[_pos] != '"') Fail("Expected property name");
            Text name = Name();
            SkipWhiteSpace();
            if (AtEnd() || _text[_pos] != ':') Fail("Expected ':'");
            ++_pos;
            SkipWhiteSpace();
            object.Set(std::move(name), Value());
        } while (Continues('}', "Unterminated object", "Expected ',' or '}'"));
        return object;
    }

    JsonValue Array() {
        JsonValue array = JsonValue::NewArray();
        ++_pos;
        SkipWhiteSpace();
        if (!AtEnd() && _text[_pos] == ']') {
            ++_pos;
            return array;
        }
        do {
            SkipWhiteSpace();
            array.Add(Value());
        } while (Continues(']', "Unterminated array", "Expected ',' or ']'"));
        return array;
    }

    // Records repeat their member names: the last ones read are shared.
    Text Name() {
        const std::string_view name = String();
        const std::size_t ends =
            name.empty() ? 0 : static_cast<unsigned char>(name.front()) * 7u + static_cast<unsigned char>(name.back());
        Text& known = _names[(ends + name.size() * 31) % _names.size()];
        if (known != name) known = Text(name);
        return known;
    }

    // The result is valid until the next text is read.
    std::string_view String() {
        const std::size_t start = ++_pos;
        while (!AtEnd() && _text[_pos] != '"' && _text[_pos] != '\\') ++_pos;
        if (!AtEnd() && _text[_pos] == '"') return _text.substr(start, _pos++ - start);
        _buffer.assign(_text.substr(start, _pos - start));
        while (true) {
            if (AtEnd()) Fail("Unterminated string");
            const char c = _text[_pos++];
            if (c == '"') return _buffer;
            if (c == '\\')
                Escape();
            else
                _buffer += c;
        }
    }

    void Escape() {
        if (AtEnd()) Fail("Bad escape");
        const char c = _text[_pos];
        switch (c) {
            case '"':
            case '/':
            case '\\': _buffer += c; break;
            case 'b': _buffer += '\b'; break;
            case 'f': _buffer += '\f'; break;
            case 'n': _buffer += '\n'; break;
            case 'r': _buffer += '\r'; break;
            case 't': _buffer += '\t'; break;
            case 'u':
                ++_pos;
                UnicodeEscape();
                return;
            default: Fail("Bad escape", 1);
        }
        ++_pos;
    }

    void UnicodeEscape() {
        const std::string_view rest = _text.substr(_pos, 16);
        if (Utf16Length(rest) < 4) Fail("Bad unicode escape");
        std::string_view digits = rest.substr(0, 4);
        const auto isSpace = [](char c) { return c == ' ' || (c >= 9 && c <= 13); };
        while (!digits.empty() && isSpace(digits.front())) digits.remove_prefix(1);
        while (!digits.empty() && isSpace(digits.back())) digits.remove_suffix(1);
        std::uint32_t unit = 0;
        const bool valid = !digits.empty() && std::all_of(digits.begin(), digits.end(), [&](char c) {
            const int digit = c >= '0' && c <= '9'   ? c - '0'
                              : c >= 'a' && c <= 'f' ? c - 'a' + 10
                              : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                                     : -1;
            unit = unit << 4 | static_cast<std::uint32_t>(digit & 15);
            return digit >= 0;
        });
        if (!valid) throw std::runtime_error("Bad hexadecimal digits in a unicode escape");
        AppendCodeUnit(_buffer, unit);
        _pos += 4;
    }

    JsonValue Number() {
        const std::size_t start = _pos;
        if (_text[_pos] == '-') ++_pos;
        while (!AtEnd() && ((_text[_pos] >= '0' && _text[_pos] <= '9') || _text[_pos] == '+' || _text[_pos] == '-' ||
                            _text[_pos] == '.' || _text[_pos] == 'e' || _text[_pos] == 'E'))
            ++_pos;
        const std::string_view run = _text.substr(start, _pos - start);
        const std::optional<double> number = JsMath::ParseDecimal(run);
        if (!number) Fail("Bad number " + std::string(run));
        return *number;
    }

    std::string_view _text;
    bool _reviveInfinity;
    std::size_t _pos = 0;
    int _depth = 0;
    std::string _buffer;
    std::array<Text, 256> _names;
};

}  // namespace

JsonValue JsonReader::Parse(std::string_view text, bool reviveInfinity) { return Parser(text, reviveInfinity).Whole(); }

}  // namespace Torvane::Physics
