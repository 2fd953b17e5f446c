#pragma once

#include <functional>
#include <memory>
#include <string>

#include "ui/kit/Modal.h"
#include "ui/kit/PressButton.h"
#include "ui/kit/TextInput.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

using OpenModal = std::function<void(std::shared_ptr<Modal>)>;

/// Named saves of the tune, its comparison before and after a modification, and backups.
class PresetsCard : public Element {
public:
    PresetsCard(TuneSession& session, OpenModal openModal);

    void Refresh();

    // What the buttons do
    void Save();
    void ConfirmDelete(const Text& name);
    void Export();
    void ImportClipboard();
    void OpenFileList();
    /// What became of the last of them.
    void SetBackupStatus(const Text& text) { _backupStatus->SetText(text); }

    /// The engine and the time of a save.
    Text Meta(const JsonValue& save) const;

private:
    void AddComparison();
    void AddBackup();
    void AddSave(const JsonValue& save);

    void SaveAs(const Text& name);
    void Confirm(const Text& question, const Text& consequence, const Text& answer, std::function<void()> action);

    TuneSession& _session;
    const OpenModal _openModal;
    TextInput* _name;
    Element* _list;
    Label* _empty;
    Label* _abStatus;
    PressButton* _abSwap;
    Label* _backupStatus;
    /// Says where to find what was replaced last.
    Label* _replaced;
    /// What the list shows: names and times.
    std::string _listed;
};

}  // namespace Torvane::UI
