#pragma once

#include <context/documents/ContextDoc.h>
#include <context/documents/IOpenEditor.h>
#include <framework/ModalService.h>
#include <framework/Texts.h>
#include <presentation/dialogs/TextEntryViewModel.h>

// The text of an annotation while somebody writes it on a sheet. The document has it whenever he pauses, always as one
// step of its history.
class TextDraft : public IOpenEditor, public std::enable_shared_from_this<TextDraft> {
public:
    using Sheet = std::shared_ptr<TextEntryViewModel>;
    using MakeNote = std::function<std::shared_ptr<DataMarkupBase>(const QString& text)>;

    TextDraft(std::shared_ptr<ContextDoc> document, Sheet sheet, std::shared_ptr<IPdfMarkup> annotation);
    TextDraft(std::shared_ptr<ContextDoc> document, Sheet sheet, MakeNote makeNote); // for a new one

    // Shows the sheet, with the text that there is. Done when the document has the text; who cancels or deletes it,
    // finds the document as before.
    Task<> write(IModalService& modal);

    Task<> commit() override;
    Task<> store() override;

private:
    QString stored() const { return _annotation ? editableLines(_annotation->contents()) : QString(); }
    QString wanted() const;

    const std::shared_ptr<ContextDoc> _document;
    const Sheet _sheet;
    const MakeNote _makeNote;
    std::shared_ptr<IPdfMarkup> _annotation; // null while there is no new one yet
    const QString _before;
    AsyncLock _storing;
    quint64 _step = 0; // that wrote the text
};
