#pragma once

#include <exception>
#include <string>

namespace Torvane::Tuning {

/// The message with which this fails; empty when it doesn't.
template <class Action>
std::string ErrorOf(Action action) {
    try {
        action();
    } catch (const std::exception& error) {
        return error.what();
    }
    return {};
}

}  // namespace Torvane::Tuning
