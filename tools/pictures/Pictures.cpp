// Writes a picture of any page of the interface in any state, without a screen.

#include <cstdio>
#include <exception>
#include <stdexcept>

#include "Page.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "ui/kit/UiSettings.h"

using namespace Torvane;

namespace {

constexpr const char* Usage =
    "pictures --list\n"
    "pictures PAGE [--size 411x914] [--scale 2] [--touch] [--covered LEFT,TOP,RIGHT,BOTTOM] [--out FILE.png] [switches of the "
    "page]\n"
    "The size is in points, the scale in pixels per point, what is covered in pixels.\n";

/// A switch is followed by its value, unless another switch or nothing follows.
PageSwitches ReadSwitches(const std::vector<std::string>& arguments) {
    PageSwitches switches;
    for (std::size_t i = 1; i < arguments.size(); ++i) {
        if (!arguments[i].starts_with("--")) throw std::invalid_argument("What is " + arguments[i] + "?");
        std::string& value = switches.Values[arguments[i].substr(2)];
        if (i + 1 < arguments.size() && !arguments[i + 1].starts_with("--")) value = arguments[++i];
    }
    return switches;
}

void CheckEngine(const std::string& id) {
    const auto read = [](const Text& name) { return Platform::Files::ReadText(Platform::Folders::Data() / name.View()); };
    using Tuning::TuningCatalog;
    const auto catalogue =
        TuningCatalog::Load(read(TuningCatalog::TablesFile), read(TuningCatalog::LibraryFile), Tuning::TuningAppBehavior::App());
    if (!catalogue->HasEngine(Text(id))) throw std::invalid_argument("No engine is called " + id);
}

void Draw(const std::vector<std::string>& arguments) {
    const std::string& name = arguments[0];
    const auto page = Page::All().find(name);
    if (page == Page::All().end()) throw std::invalid_argument("No page is called " + name + "; see pictures --list");
    const PageSwitches switches = ReadSwitches(arguments);
    if (const std::string engine = switches.Value("engine", ""); !engine.empty()) CheckEngine(engine);
    const std::string file = switches.Value("out", name + ".png");

    TestApp app(Platform::ApplicationOptions::Read(arguments));
    // As on a computer with a graphics device
    UI::UiSettings::SetMode(UI::PerformanceMode::Quality);
    page->second->Open(app, switches);
    app.Frames();
    app.SavePicture(file);
    std::printf("%s: %d x %d pixels\n", file.c_str(), app.Panel.PixelWidth(), app.Panel.PixelHeight());
}

}  // namespace

int main(int count, char** values) {
    const std::vector<std::string> arguments(values + 1, values + count);
    if (arguments.empty() || arguments[0] == "--help") {
        std::fputs(Usage, stdout);
        return arguments.empty();
    }
    if (arguments[0] == "--list") {
        for (const auto& [name, page] : Page::All()) std::printf("%-12s %s\n", name.c_str(), page->About.c_str());
        return 0;
    }
    try {
        Draw(arguments);
        return 0;
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "pictures: %s\n", fault.what());
        return 1;
    }
}
