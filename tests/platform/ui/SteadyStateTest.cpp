#include "Allocations.h"
#include "UiFixture.h"

namespace Torvane::Platform {
namespace {

/// A dial with a moving needle, a number that changes and a lamp that switches, beside a scrolled list.
class SteadyState : public UiTest {
protected:
    SteadyState() {
        Sheet(
            ".dial{width:100px;height:100px} .needle{height:4px} .row{flex-direction:row;align-items:baseline}"
            ".lamp{width:8px;height:8px;background-color:black} .lamp.is-on{background-color:white}"
            ".page{height:150px} .item{height:30px}");
        Element& row = Root().Make<Element>("row");
        Dial = &row.Make<Element>("dial");
        Needle = &Dial->Make<Element>("needle");
        Number = &row.Make<Label>("5320", "num");
        Lamp = &row.Make<Element>("lamp");
        Page = &Root().Make<ScrollView>("page");
        for (int i = 0; i < 20; ++i) Page->Content().Make<Element>("item").Make<Label>("item", "name");
        Panel.Update(0.016f);
        Panel.Update(0.016f);
        Forget(Root());
    }

    static void Forget(Element& element) {
        element.TakePaintChanges();
        for (const auto& child : element.Children()) Forget(*child);
    }
    /// What a renderer finds on its way through the tree: the changed elements below the root.
    static std::string Changes(Element& element) {
        const std::uint8_t changes = element.TakePaintChanges();
        std::string found;
        if (changes & PaintChange::Content) found += "content ";
        if (changes & PaintChange::Place) found += "place ";
        if (changes & PaintChange::Children) found += "children ";
        if (!found.empty()) found = element.Name.Str() + ": " + found;
        if (!(changes & PaintChange::Below)) return found;
        for (const auto& child : element.Children())
            if (child->IsDisplayed()) found += Changes(*child);
        return found;
    }

    Element *Dial, *Needle, *Lamp;
    Label* Number;
    ScrollView* Page;
};

TEST_F(SteadyState, PaintsOnlyWhatChanged) {
    Needle->Name = "needle";
    Number->Name = "number";
    Lamp->Name = "lamp";
    Page->Content().Name = "page";
    Dial->Name = "dial";
    const auto changes = [&] {
        Panel.Update(0.016f);
        return Changes(Root());
    };
    EXPECT_EQ(changes(), "");
    Needle->SetRotate(42);
    Page->SetOffset(25);
    EXPECT_EQ(changes(), "needle: place page: place ");
    Number->SetText("5321");
    EXPECT_EQ(changes(), "number: content ");
    Number->SetText("12");
    EXPECT_EQ(changes(), "number: content place lamp: place ");
    Lamp->AddClass("is-on");
    EXPECT_EQ(changes(), "lamp: content ");
    // What changes while it is hidden is told when it appears.
    Dial->Set(StyleProperty::Display, Display::None);
    changes();
    Needle->MarkDirty();
    EXPECT_EQ(changes(), "");
    Dial->Set(StyleProperty::Display, Display::Flex);
    EXPECT_NE(changes().find("needle: content"), std::string::npos);
}

TEST_F(SteadyState, AllocatesNothing) {
    const Text numbers[] = {"5320", "5321", "900"};
    const auto frame = [&](int i) {
        Number->SetText(numbers[i % 3]);
        Needle->SetRotate(static_cast<float>(i));
        Lamp->SetClass("is-on", i % 2 == 0);
        Page->SetOffset(static_cast<float>(i % 50));
        Panel.PointerMove(MousePointer, PointerKind::Mouse, {static_cast<float>(i % 300), static_cast<float>(i % 200)});
        Panel.Update(0.016f);
    };
    for (int i = 0; i < 300; ++i) frame(i);
    const std::size_t before = Allocations();
    for (int i = 300; i < 900; ++i) frame(i);
    EXPECT_EQ(Allocations(), before);
}

}  // namespace
}  // namespace Torvane::Platform
