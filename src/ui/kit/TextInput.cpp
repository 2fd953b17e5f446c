#include "ui/kit/TextInput.h"

namespace Torvane::UI {

TextInput::TextInput(const Text& placeholder, int maxLength, bool delayed)
    : Element("text-input"),
      Field(Make<Platform::TextField>("text-input__field")),
      _placeholder(Ui::Text(placeholder, "text-input__placeholder", *this)) {
    Field.Delayed = delayed;
    Field.MaxLength = maxLength;
    for (const EventType focus : {EventType::FocusIn, EventType::FocusOut})
        Field.On(focus, [this, focus](UiEvent&) {
            SetClass("is-focused", focus == EventType::FocusIn);
            ShowPlaceholder();
        });
    Field.On(EventType::ValueChanged, [this](UiEvent& event) {
        ShowPlaceholder();
        Changed(event.Value);
    });
    Field.On(
        EventType::KeyDown,
        [this](UiEvent& event) {
            if (event.Key == Platform::Key::Return || event.Key == Platform::Key::KeypadEnter) Submitted(Value());
        },
        EventPhase::Capturing);
}

void TextInput::SetValue(const Text& value) {
    Field.SetValue(value);
    ShowPlaceholder();
}

}  // namespace Torvane::UI
