#pragma once

#include <context/documents/ContextDoc.h>
#include <context/documents/IOpenEditor.h>
#include <framework/ModalService.h>
#include <framework/Texts.h>
#include <presentation/dialogs/TextEntryViewModel.h>

// The text of an annotation while the user types it in a dialog. Whenever the user pauses, the text is written to the
// document. All these changes together are a single undo step.
class TextDraft : public IOpenEditor, public std::enable_shared_from_this<TextDraft> {
public:
    using Dialog = std::shared_ptr<TextEntryViewModel>;
    using MakeNote = std::function<std::shared_ptr<DataMarkupBase>(const QString& text)>;

    TextDraft(std::shared_ptr<ContextDoc> document, Dialog dialog, std::shared_ptr<IPdfMarkup> annotation);
    TextDraft(std::shared_ptr<ContextDoc> document, Dialog dialog, MakeNote makeNote); // for a new annotation

    // Shows the dialog with the current text. The task ends when the document contains the new text. If the user
    // cancels the dialog or deletes the text there, the annotation gets its original text back.
    Task<> showDialog(IModalService& modal);

    Task<> commit() override;
    Task<> store() override;

private:
    QString documentText() const { return _annotation ? normalizedForTextField(_annotation->contents()) : QString(); }
    QString desiredText() const;

    const std::shared_ptr<ContextDoc> _document;
    const Dialog _dialog;
    const MakeNote _makeNote;
    std::shared_ptr<IPdfMarkup> _annotation; // null until a new annotation was added
    const QString _originalText;
    AsyncLock _storeLock;
    quint64 _step = 0; // undo step that has written the text
};
