#include "harness/TestApp.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <stdexcept>

#include "harness/Png.h"
#include "platform/input/Input.h"
#include "platform/system/Folders.h"
#include "platform/system/Settings.h"

namespace Torvane {

using namespace Platform;

namespace {

constexpr float FrameSeconds = 1.0f / 60;

std::filesystem::path MakeFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "torvane-XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("No temporary folder");
    return name;
}

ApplicationOptions Driven(ApplicationOptions options) {
    options.Driven = true;
    if (options.Scale == 0) options.Scale = 1;
    return options;
}

/// Stops where the visitor says true.
bool Visit(const Element& element, const std::function<bool(const Element&)>& visitor) {
    if (!element.IsDisplayed()) return false;
    return visitor(element) || std::ranges::any_of(element.Children(), [&](const auto& child) { return Visit(*child, visitor); });
}

}  // namespace

EmptyFolders::EmptyFolders() : Root(MakeFolder()) {
    Folders::MoveTo(Root);
    Settings::Reload();
}

EmptyFolders::~EmptyFolders() {
    Folders::MoveTo({});
    Settings::Reload();
    std::error_code ignored;
    std::filesystem::remove_all(Root, ignored);
}

TestApp::TestApp(ApplicationOptions options) : _touch(options.Touch), App(Driven(std::move(options))), Panel(App.GetPanel()) {}

void TestApp::Frames(int count) {
    if (!std::exchange(_started, true)) App.Start();
    for (int i = 0; i < count; ++i) App.Frame(FrameSeconds);
}

void TestApp::Wait(double seconds) { Frames(static_cast<int>(std::ceil(seconds / FrameSeconds))); }

bool TestApp::WaitFor(const std::function<bool()>& condition, double seconds) {
    for (double waited = 0; !condition(); waited += FrameSeconds) {
        if (waited >= seconds) return false;
        Frames();
    }
    return true;
}

Point& TestApp::PlaceOf(int finger) {
    const auto index = static_cast<std::size_t>(finger);
    if (index >= _places.size()) _places.resize(index + 1);
    return _places[index];
}

void TestApp::Press(Point place, int finger) {
    PlaceOf(finger) = place;
    if (_touch) {
        Input::Current().FingerDown(finger, InPixels(place));
    } else {
        Input::Current().MouseMove(InPixels(place));
        Input::Current().MouseDown(InPixels(place));
    }
    Frames();
}

void TestApp::MoveTo(Point place, int finger) {
    PlaceOf(finger) = place;
    _touch ? Input::Current().FingerMove(finger, InPixels(place)) : Input::Current().MouseMove(InPixels(place));
    Frames();
}

void TestApp::Lift(int finger) {
    const Point place = InPixels(PlaceOf(finger));
    _touch ? Input::Current().FingerUp(finger, place) : Input::Current().MouseUp(place);
    Frames();
}

void TestApp::Click(Point place) {
    Press(place);
    Lift();
}

void TestApp::Drag(Point from, Point to, int frames) {
    Press(from);
    for (int i = 1; i <= frames; ++i) MoveTo(from + (to - from) * (static_cast<float>(i) / static_cast<float>(frames)));
    Lift();
}

void TestApp::Wheel(Point place, float notches) {
    Input::Current().Wheel(InPixels(place), notches * 100);
    Frames();
}

void TestApp::Hold(Key key, bool shift, bool control) {
    Input::Current().KeyDown(key, shift, control);
    Frames();
}

void TestApp::Release(Key key) {
    Input::Current().KeyUp(key);
    Frames();
}

void TestApp::Strike(Key key, bool shift, bool control) {
    Hold(key, shift, control);
    Release(key);
}

void TestApp::Type(std::string_view text) {
    Input::Current().Typed(std::string(text));
    Frames();
}

Element* TestApp::Find(std::string_view what) const {
    const bool byClass = what.starts_with('.');
    if (byClass) what.remove_prefix(1);
    const Element* found = nullptr;
    Visit(Panel.Root(), [&](const Element& element) {
        const auto* label = dynamic_cast<const Label*>(&element);
        if (byClass ? element.HasClass(what) : label && label->GetText() == what) found = &element;
        return found != nullptr;
    });
    return const_cast<Element*>(found);
}

void TestApp::Click(std::string_view what) {
    const Element* element = Find(what);
    if (!element) throw std::runtime_error("Nothing shows " + std::string(what));
    const Rect bounds = element->WorldBounds();
    Click({bounds.X + bounds.Width / 2, bounds.Y + bounds.Height / 2});
}

std::string TestApp::Texts(const Element& element) {
    std::string texts;
    Visit(element, [&](const Element& inner) {
        if (const auto* label = dynamic_cast<const Label*>(&inner); label && !label->GetText().Empty())
            texts += label->GetText().Str() + '\n';
        return false;
    });
    return texts;
}

void TestApp::Resize(int width, int height) {
    const Point size = InPixels({static_cast<float>(width), static_cast<float>(height)});
    App.Resize(static_cast<int>(std::lround(size.X)), static_cast<int>(std::lround(size.Y)));
    Frames();
}

void TestApp::SavePicture(const std::filesystem::path& file) const {
    SavePng(file, Panel.PixelWidth(), Panel.PixelHeight(), App.Picture());
}

}  // namespace Torvane
