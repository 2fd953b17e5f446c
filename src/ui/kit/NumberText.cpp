#include "ui/kit/NumberText.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

namespace Torvane::UI {

namespace {

constexpr int MostDecimals = 3;
constexpr int Powers[MostDecimals + 1] = {1, 10, 100, 1000};
/// What an integer still holds.
constexpr double TooLarge = 9.2e18;

using TextMap = std::unordered_map<std::int64_t, Text>;

std::string Format(std::int64_t value, bool group) {
    std::string text = std::to_string(value);
    if (!group) return text;
    const std::size_t first = value < 0 ? 1 : 0;
    for (std::size_t at = text.size(); at > first + 3;) text.insert(at -= 3, 1, ',');
    return text;
}

struct Tables {
    Tables() {
        for (TextMap& map : Integers) map.reserve(32768);
        for (int digits = 1; digits <= MostDecimals; ++digits)
            for (int i = 0; i < Powers[digits]; ++i)
                Fractions[digits].emplace_back("." + std::to_string(Powers[digits] + i).substr(1));
        // Engine speeds, temperatures and percentages.
        Prewarm(-2000, 20000, false);
        Prewarm(0, 12000, true);
    }

    void Prewarm(std::int64_t min, std::int64_t max, bool group) {
        for (std::int64_t i = min; i <= max; ++i) Find(i, group, false);
    }

    Text Find(std::int64_t value, bool group, bool countMiss) {
        TextMap& map = Integers[group ? 1 : 0];
        if (const auto found = map.find(value); found != map.end()) return found->second;
        if (countMiss) ++NumberText::Misses;
        Text text = Format(value, group);
        if (map.size() < NumberText::MaxCached) map.emplace(value, text);
        return text;
    }

    /// Plain and grouped.
    std::array<TextMap, 2> Integers;
    std::array<std::vector<Text>, MostDecimals + 1> Fractions;
};

Tables& All() {
    static Tables tables;
    return tables;
}

}  // namespace

std::int64_t NumberText::Misses = 0;

Text NumberText::Int(std::int64_t value, bool group, bool countMiss) { return All().Find(value, group, countMiss); }

void NumberText::Prewarm(std::int64_t min, std::int64_t max, bool group) { All().Prewarm(min, max, group); }

Text NumberText::Fraction(int digits, int value) {
    return digits < 1 ? Text() : All().Fractions[static_cast<std::size_t>(digits)][static_cast<std::size_t>(value)];
}

NumberText::Parts NumberText::Split(double value, int decimals, bool group) {
    const int digits = std::clamp(decimals, 0, MostDecimals);
    if (!(std::fabs(value) * Powers[digits] < TooLarge)) return {Dash, {}, false};
    const bool negative = std::signbit(value);
    if (digits == 0) {
        const std::int64_t rounded = Round(value);
        return {rounded == 0 && negative ? NegativeZero : Int(rounded, group), {}};
    }
    const auto scaled = static_cast<std::int64_t>(std::round(std::fabs(value) * Powers[digits]));
    const std::int64_t whole = scaled / Powers[digits];
    return {negative && whole == 0 ? NegativeZero : Int(negative ? -whole : whole, group),
            Fraction(digits, static_cast<int>(scaled % Powers[digits]))};
}

double NumberText::WithoutSignOfZero(double value, int decimals) {
    return std::fabs(value) * Powers[std::clamp(decimals, 0, MostDecimals)] < 0.5 ? 0 : value;
}

std::int64_t NumberText::Round(double value) {
    const double rounded = std::floor(value + 0.5);
    return std::fabs(rounded) < TooLarge ? static_cast<std::int64_t>(rounded) : 0;
}

Text TextCache::Get(std::int64_t key) {
    if (const auto found = _texts.find(key); found != _texts.end()) return found->second;
    Text text = _factory(key);
    if (_texts.size() < _capacity) _texts.emplace(key, text);
    return text;
}

}  // namespace Torvane::UI
