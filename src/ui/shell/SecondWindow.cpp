#include "ui/shell/SecondWindow.h"

#include "platform/app/Application.h"
#include "platform/text/Font.h"
#include "platform/ui/Panel.h"
#include "ui/kit/FontFallback.h"
#include "ui/kit/PressButton.h"
#include "ui/shell/Styles.h"

namespace Torvane::UI {

namespace {

constexpr double ShownSeconds = 15;

}  // namespace

void SecondWindow::Started() {
    Platform::Application& app = *Platform::Application::Current();
    FontFallback::Install(Platform::Font::Regular(), Platform::Font::SemiBold());
    Platform::Panel& panel = app.GetPanel();
    panel.SetStyleSheet(LoadStyles());
    panel.Root().AddClass("app-root");

    const auto dialog = std::make_shared<Modal>("Torvane 已经打开", "modal--confirm");
    Ui::Text(Message, "body-text", dialog->Body);
    Ui::Text("同时开两个会互相覆盖调校，所以这个窗口会自行关闭。", "body-text", dialog->Body);
    dialog->Footer.Make<PressButton>("知道了", "primary").Clicked.Add([dialog = dialog.get()] { dialog->Close(); });
    dialog->Closed.Add([&app] { app.Quit(); });
    panel.Root().Make<ModalHost>().Open(dialog);
    app.After(ShownSeconds, *this, [&app] { app.Quit(); });
}

}  // namespace Torvane::UI
