#include "base/Chance.h"

#include <random>

namespace Torvane {

struct Chance::Generator {
    std::mt19937 Engine{std::random_device{}()};
};

Chance::Chance() : _generator(std::make_unique<Generator>()) {}
Chance::~Chance() = default;

double Chance::Fraction() { return std::uniform_real_distribution<double>(0, 1)(_generator->Engine); }

std::size_t Chance::Below(std::size_t count) {
    return std::uniform_int_distribution<std::size_t>(0, count - 1)(_generator->Engine);
}

}  // namespace Torvane
