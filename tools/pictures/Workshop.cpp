#include "Page.h"
#include "platform/ui/ScrollView.h"
#include "ui/kit/Collapsible.h"
#include "ui/pages/PagesHost.h"

namespace Torvane {

namespace {

using UI::PagesHost;

PagesHost& Open(TestApp& app, const PageSwitches& switches) {
    PagesHost& host = PagesHost::Show(app, Text(switches.Value("engine", "v8")));
    if (switches.Has("running")) host.StartEngine();
    return host;
}

void Scroll(TestApp& app, Platform::ScrollView& view, const PageSwitches& switches) {
    app.Frames(2);
    view.SetOffset(static_cast<float>(switches.Number("scroll", 0)));
    app.Wait(0.5);
}

const Page workshop("workshop", "The workshop: --engine ID, --running, --draft, --sound, --scroll POINTS",
                    [](TestApp& app, const PageSwitches& switches) {
                        PagesHost& host = Open(app, switches);
                        if (switches.Has("draft")) host.Session->SetBuildValue("strokeMm", 95);
                        if (switches.Has("sound")) dynamic_cast<UI::Collapsible&>(*app.Find(".sound-card")).SetExpanded(true);
                        Scroll(app, *host.Scroll, switches);
                    });

const Page vehicle("vehicle", "Gearbox, vehicle and road: --engine ID, --running, --scroll POINTS",
                   [](TestApp& app, const PageSwitches& switches) {
                       PagesHost& host = Open(app, switches);
                       host.ShowVehicle();
                       Scroll(app, *host.Scroll, switches);
                   });

const Page garage("garage", "The engine garage: --engine ID, --running, --filter all|playable|turbo|…, --search TEXT, --chosen NAME",
                  [](TestApp& app, const PageSwitches& switches) {
                      PagesHost& host = Open(app, switches);
                      host.OpenGarage();
                      host.Garage->SetFilter(switches.Value("filter", "all"), Text(switches.Value("search", "")));
                      app.Frames(2);
                      if (switches.Has("chosen")) app.Click(switches.Value("chosen", ""));
                      app.Frames(2);
                  });

}  // namespace

}  // namespace Torvane
