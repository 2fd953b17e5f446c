#include "physics/values/JsMath.h"

#include <algorithm>
#include <charconv>
#include <concepts>

#include "physics/values/WhiteSpace.h"

namespace Torvane::Physics::JsMath {

std::uint32_t ToUint32(double x) {
    if (!std::isfinite(x)) return 0;
    // Within the range of a signed 64-bit integer the wrapping conversion is exact.
    if (std::fabs(x) >= 0x1p63) x = std::fmod(x, 0x1p32);
    return static_cast<std::uint32_t>(static_cast<std::int64_t>(x));
}

// After FDLIBM's s_expm1.c: expm1(x) = exp(x) - 1 without loss for a small x.
double Expm1(double x) {
    constexpr double Overflow = 7.09782712893383973096e+02;
    constexpr double Ln2Hi = 6.93147180369123816490e-01, Ln2Lo = 1.90821492927058770002e-10, InvLn2 = 1.44269504088896338700;
    constexpr double Q1 = -3.33333333333331316428e-02, Q2 = 1.58730158725481460165e-03, Q3 = -7.93650757867487942473e-05,
                     Q4 = 4.00821782732936239552e-06, Q5 = -2.01099218183624371326e-07;

    const std::uint32_t high = HighWord(x) & 0x7fffffff;
    const bool negative = std::signbit(x);
    if (high >= 0x4043687A) {  // |x| >= 56 ln 2
        if (high >= 0x7ff00000) return x != x ? x : negative ? -1 : x;
        if (negative) return -1;
        if (x > Overflow) return Infinity;
    }

    double c = 0;
    int k = 0;
    if (high > 0x3fd62e42) {  // |x| > 0.5 ln 2
        double hi, lo;
        if (high < 0x3FF0A2B2) {  // |x| < 1.5 ln 2
            hi = negative ? x + Ln2Hi : x - Ln2Hi;
            lo = negative ? -Ln2Lo : Ln2Lo;
            k = negative ? -1 : 1;
        } else {
            k = static_cast<int>(InvLn2 * x + (negative ? -0.5 : 0.5));
            hi = x - k * Ln2Hi;
            lo = k * Ln2Lo;
        }
        x = hi - lo;
        c = (hi - x) - lo;
    } else if (high < 0x3c900000) {  // |x| < 2^-54
        return x;
    }

    const double hfx = 0.5 * x, hxs = x * hfx;
    const double r1 = 1.0 + hxs * (Q1 + hxs * (Q2 + hxs * (Q3 + hxs * (Q4 + hxs * Q5))));
    double t = 3.0 - r1 * hfx;
    double e = hxs * ((r1 - t) / (6.0 - x * t));
    if (k == 0) return x - (x * e - hxs);
    e = x * (e - c) - c;
    e -= hxs;
    if (k == -1) return 0.5 * (x - e) - 0.5;
    if (k == 1) return x < -0.25 ? -2.0 * (e - (x + 0.5)) : 1.0 + 2.0 * (x - e);

    const auto addExponent = [k](double y) { return SetHighWord(y, HighWord(y) + (static_cast<std::uint32_t>(k) << 20)); };
    if (k <= -2 || k > 56) {
        const double y = 1.0 - (e - x);
        return (k == 1024 ? y * 2.0 * 0x1p1023 : addExponent(y)) - 1.0;
    }
    if (k < 20) {
        t = SetHighWord(1.0, 0x3ff00000u - (0x200000u >> k));  // 1 - 2^-k
        return addExponent(t - (e - x));
    }
    t = SetHighWord(1.0, static_cast<std::uint32_t>(0x3ff - k) << 20);  // 2^-k
    return addExponent(x - (e + t) + 1.0);
}

double KLog1p(double f) {
    constexpr double Lg1 = 6.666666666666735130e-01, Lg2 = 3.999999999940941908e-01, Lg3 = 2.857142874366239149e-01,
                     Lg4 = 2.222219843214978396e-01, Lg5 = 1.818357216161805012e-01, Lg6 = 1.531383769920937332e-01,
                     Lg7 = 1.479819860511658591e-01;
    const double s = f / (2.0 + f);
    const double z = s * s, w = z * z;
    const double t1 = w * (Lg2 + w * (Lg4 + w * Lg6));
    const double t2 = z * (Lg1 + w * (Lg3 + w * (Lg5 + w * Lg7)));
    const double hfsq = 0.5 * f * f;
    return s * (hfsq + (t2 + t1));
}

// After FreeBSD's e_log2.c.
double Log2(double x) {
    constexpr double Two54 = 1.80143985094819840000e+16, InvLn2Hi = 1.44269504072144627571, InvLn2Lo = 1.67517131648865118353e-10;
    if (x == 0) return -Infinity;
    if (!(x > 0)) return NaN;
    if (x == Infinity) return x;
    if (x == 1) return 0;
    int k = 0;
    if (HighWord(x) < 0x00100000) {  // subnormal
        k -= 54;
        x *= Two54;
    }
    std::uint32_t hx = HighWord(x);
    k += static_cast<int>(hx >> 20) - 1023;
    hx &= 0x000fffff;
    const std::uint32_t i = (hx + 0x95f64) & 0x100000;
    x = SetHighWord(x, hx | (i ^ 0x3ff00000));  // x or x / 2, around 1
    k += static_cast<int>(i >> 20);
    const double y = k;
    const double f = x - 1.0;
    const double hfsq = 0.5 * f * f;
    const double r = KLog1p(f);
    double hi = f - hfsq;
    hi = FromWords(HighWord(hi), 0);
    const double lo = (f - hi) - hfsq + r;
    double valHi = hi * InvLn2Hi;
    double valLo = (lo + hi) * InvLn2Lo + lo * InvLn2Hi;
    const double w = y + valHi;
    valLo += (y - w) + valHi;
    valHi = w;
    return valLo + valHi;
}

namespace {

struct Digits {
    char Text[20];
    int Count;
    int Exponent;  // the value is 0.DIGITS × 10^Exponent
};

// From the scientific form "d.ddde±xx", without trailing zeros.
Digits ReadScientific(const char* begin, const char* end) {
    Digits digits{};
    const char* at = begin;
    for (; at != end && *at != 'e'; ++at)
        if (*at != '.') digits.Text[digits.Count++] = *at;
    int exponent = 0;
    const char* sign = at + 1;
    std::from_chars(sign + (*sign == '+'), end, exponent);
    digits.Exponent = exponent + 1;
    while (digits.Count > 1 && digits.Text[digits.Count - 1] == '0') --digits.Count;
    return digits;
}

// With so many decimals, or as few as read back.
Digits ScientificDigits(double v, std::same_as<int> auto... decimals) {
    char buffer[40];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, v, std::chars_format::scientific, decimals...);
    return ReadScientific(buffer, result.ptr);
}

Digits ShownDigits(double v) {
    if (std::isnormal(v)) {
        // Where 15 digits read back, they are the shortest that do; where it takes 17, these are the nearest ones.
        const Digits shortest = ScientificDigits(v);
        return shortest.Count == 16 ? ScientificDigits(v, 16) : shortest;
    }
    char buffer[40];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, v, std::chars_format::scientific, 14);
    double back = 0;
    std::from_chars(buffer, result.ptr, back);
    return back == v ? ReadScientific(buffer, result.ptr) : ScientificDigits(v, 16);
}

}  // namespace

std::string NumberToString(double v) {
    char text[NumberTextSize];
    return std::string(text, WriteNumber(v, text));
}

std::size_t WriteNumber(double v, char* out) {
    if (v == 0 || !std::isfinite(v)) {
        const std::string_view fixed = v == 0 ? "0" : v != v ? "NaN" : v > 0 ? "Infinity" : "-Infinity";
        return fixed.copy(out, fixed.size());
    }
    char* const end = out + NumberTextSize;
    char* at = out;
    if (v < 0) *at++ = '-';
    const double magnitude = std::fabs(v);
    if (magnitude < 1e15 && std::trunc(magnitude) == magnitude)
        return static_cast<std::size_t>(std::to_chars(at, end, static_cast<std::int64_t>(magnitude)).ptr - out);

    const Digits digits = ShownDigits(magnitude);
    const int k = digits.Count, n = digits.Exponent;
    const auto copy = [&](int from, int to) { at = std::copy(digits.Text + from, digits.Text + to, at); };
    if (k <= n && n <= 21) {
        copy(0, k);
        at = std::fill_n(at, n - k, '0');
    } else if (0 < n && n <= 21) {
        copy(0, n);
        *at++ = '.';
        copy(n, k);
    } else if (-6 < n && n <= 0) {
        *at++ = '0';
        *at++ = '.';
        at = std::fill_n(at, -n, '0');
        copy(0, k);
    } else {
        copy(0, 1);
        if (k > 1) *at++ = '.';
        copy(1, k);
        *at++ = 'e';
        *at++ = n - 1 < 0 ? '-' : '+';
        at = std::to_chars(at, end, std::abs(n - 1)).ptr;
    }
    return static_cast<std::size_t>(at - out);
}

std::string RoundDecimalText(std::string_view text, int digits) {
    const std::size_t point = std::min(text.find('.'), text.size());
    const std::size_t wanted = static_cast<std::size_t>(std::max(digits, 0));
    std::string kept(text.substr(0, point));
    const std::string_view decimals = point < text.size() ? text.substr(point + 1) : std::string_view();
    kept += decimals.substr(0, wanted);
    if (decimals.size() > wanted && decimals[wanted] >= '5') {
        std::size_t i = kept.size();
        while (i > 0 && kept[i - 1] == '9') kept[--i] = '0';
        if (i > 0)
            ++kept[i - 1];
        else
            kept.insert(kept.begin(), '1');
    }
    if (decimals.size() < wanted) kept.append(wanted - decimals.size(), '0');
    if (wanted > 0) kept.insert(kept.size() - wanted, 1, '.');
    return kept;
}

std::string ToFixed(double v, int digits) {
    if (v != v) return "NaN";
    const double magnitude = std::fabs(v);
    if (magnitude >= 1e21) return NumberToString(v);
    std::string plain = "0";
    if (magnitude > 0) {
        const Digits rounded = ScientificDigits(magnitude, 14);
        const int n = rounded.Exponent;
        const std::string_view all(rounded.Text, static_cast<std::size_t>(rounded.Count));
        if (n <= 0) {
            plain = "0." + std::string(static_cast<std::size_t>(-n), '0') + std::string(all);
        } else {
            plain = std::string(all);
            const auto whole = static_cast<std::size_t>(n);
            if (whole < plain.size())
                plain.insert(whole, 1, '.');
            else
                plain.append(whole - plain.size(), '0');
        }
    }
    std::string text = RoundDecimalText(plain, digits);
    return v < 0 && !IsAllZero(text) ? "-" + text : text;
}

bool IsAllZero(std::string_view s) {
    return std::all_of(s.begin(), s.end(), [](char c) { return c == '0' || c == '.' || c == '-'; });
}

std::string ToLocaleStringInteger(double v) {
    if (v != v) return "NaN";
    if (std::isinf(v)) return v > 0 ? "∞" : "-∞";
    char buffer[320];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, std::round(std::fabs(v)), std::chars_format::fixed, 0);
    std::string text(buffer, result.ptr);
    for (std::size_t i = text.size(); i > 3; i -= 3) text.insert(i - 3, 1, ',');
    return std::signbit(v) ? "-" + text : text;
}

std::optional<double> ParseDecimal(std::string_view s) {
    bool negative = false;
    if (!s.empty() && (s[0] == '+' || s[0] == '-')) {
        negative = s[0] == '-';
        s.remove_prefix(1);
    }
    // The library also reads signs, "inf" and "nan" here.
    if (s.empty() || !((s[0] >= '0' && s[0] <= '9') || s[0] == '.')) return {};
    double value = 0;
    const auto [end, error] = std::from_chars(s.data(), s.data() + s.size(), value);
    if (end != s.data() + s.size() || error == std::errc::invalid_argument) return {};
    if (error == std::errc::result_out_of_range) {
        // Too large or too small? The magnitude is that of the first digit that counts.
        const std::size_t mantissa = std::min(s.find_first_of("eE"), s.size());
        const std::size_t point = std::min(s.find('.'), mantissa);
        const std::size_t first = s.find_first_of("123456789");
        double exponent = 0;
        if (mantissa < s.size()) {
            const bool down = s[mantissa + 1] == '-';
            for (const char c : s.substr(mantissa + 1))
                if (c >= '0' && c <= '9') exponent = std::min(exponent * 10 + (c - '0'), 1e15);
            if (down) exponent = -exponent;
        }
        if (first >= mantissa) return 0.0;
        exponent += static_cast<double>(point) - static_cast<double>(first);
        if (exponent > 0) return {};
        value = 0;
    }
    return value == 0 ? 0.0 : negative ? -value : value;
}

double StringToNumber(std::string_view s) {
    s = TrimWhiteSpace(s, [](std::uint32_t c) { return IsCommonWhiteSpace(c) || c == 0x85; });
    if (s.empty()) return 0;
    if (s == "Infinity" || s == "+Infinity") return Infinity;
    if (s == "-Infinity") return -Infinity;
    if (s.size() > 2 && s[0] == '0' && (s[1] == 'x' || s[1] == 'X')) {
        double value = 0;
        for (const char c : s.substr(2)) {
            const int digit = c >= '0' && c <= '9'   ? c - '0'
                              : c >= 'a' && c <= 'f' ? c - 'a' + 10
                              : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                                     : -1;
            if (digit < 0) return NaN;
            value = value * 16 + digit;
        }
        return value;
    }
    return ParseDecimal(s).value_or(NaN);
}

}  // namespace Torvane::Physics::JsMath
