#pragma once

#include <cstddef>
#include <memory>

namespace Torvane {

/// Draws by chance, other ones at every launch.
class Chance {
public:
    Chance();
    ~Chance();

    /// A random number from 0 to below 1.
    double Fraction();
    /// A random whole number from 0 to below the count.
    std::size_t Below(std::size_t count);

private:
    // Apart, as <random> is longer than most of the headers that would bring it.
    struct Generator;
    std::unique_ptr<Generator> _generator;
};

}  // namespace Torvane
