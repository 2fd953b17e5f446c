#pragma once

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>

#include "harness/TestApp.h"

namespace Torvane {

/// What the command line says beyond the program's own switches: "--engine v12" is Value("engine", "v8").
class PageSwitches {
public:
    std::map<std::string, std::string> Values;

    std::string Value(const std::string& name, const std::string& absent) const {
        const auto found = Values.find(name);
        return found == Values.end() ? absent : found->second;
    }
    double Number(const std::string& name, double absent) const {
        const auto found = Values.find(name);
        return found == Values.end() ? absent : std::stod(found->second);
    }
    bool Has(const std::string& name) const { return Values.contains(name); }
    /// The value's place among those it may have, the first of which is the usual one.
    int Choice(const std::string& name, std::initializer_list<std::string_view> values) const {
        const auto found = std::find(values.begin(), values.end(), Value(name, std::string(*values.begin())));
        if (found == values.end()) throw std::runtime_error("no such " + name);
        return static_cast<int>(found - values.begin());
    }
};

/// A page that the program can draw. A page is one line at file level in any source of this folder:
///     const Page drive("drive", "Driving, with --engine ID and --rpm N", [](TestApp& app, const PageSwitches& switches) {…});
/// It brings the app into the state to be seen; the picture is taken one frame later.
struct Page {
    using Show = std::function<void(TestApp&, const PageSwitches&)>;

    Page(std::string name, std::string about, Show show) : About(std::move(about)), Open(std::move(show)) {
        All().emplace(std::move(name), this);
    }

    std::string About;
    Show Open;

    static std::map<std::string, const Page*>& All() {
        static std::map<std::string, const Page*> pages;
        return pages;
    }
};

}  // namespace Torvane
