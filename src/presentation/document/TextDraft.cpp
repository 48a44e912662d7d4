#include <presentation/document/TextDraft.h>

#include <framework/ScopedRelease.h>

TextDraft::TextDraft(std::shared_ptr<ContextDoc> document, Dialog dialog, std::shared_ptr<IPdfMarkup> annotation)
    : _document(std::move(document)), _dialog(std::move(dialog)), _annotation(std::move(annotation)),
      _originalText(documentText())
{
    _dialog->setText(_originalText);
}

TextDraft::TextDraft(std::shared_ptr<ContextDoc> document, Dialog dialog, MakeNote makeNote)
    : _document(std::move(document)), _dialog(std::move(dialog)), _makeNote(std::move(makeNote))
{
}

Task<> TextDraft::showDialog(IModalService& modal)
{
    const auto self = shared_from_this();
    _document->openEditors.add(self);
    const ScopedRelease removal([this] { _document->openEditors.remove(*this); });
    const auto onTyping = [document = _document] { document->openEditors.onTyping(); };
    const auto typing = QObject::connect(_dialog.get(), &TextEntryViewModel::textChanged, onTyping);
    std::exception_ptr cancellation;
    try {
        co_await modal.enqueue(_dialog);
    } catch (...) {
        cancellation = std::current_exception();
    }
    QObject::disconnect(typing);
    const std::vector texts{store()};
    co_await _document->openEditors.awaitStored(texts);
    if (cancellation)
        std::rethrow_exception(cancellation);
}

Task<> TextDraft::commit()
{
    (_dialog->commandSubmit.isEnabled() ? _dialog->commandSubmit : _dialog->commandCancel).execute();
    return store();
}

QString TextDraft::desiredText() const
{
    const bool isDiscarded =
        _dialog->task().isCanceled() || _dialog->isDeleted() || _dialog->text().trimmed().isEmpty();
    return isDiscarded ? _originalText : _dialog->text();
}

Task<> TextDraft::store()
{
    const auto self = shared_from_this();
    const auto lock = co_await _storeLock.lock();
    co_await toUi();
    const QString text = desiredText();
    if (text == documentText())
        co_return;
    const bool isRetracted = co_await _document->retract(std::exchange(_step, 0));
    if (const auto note = _makeNote ? std::exchange(_annotation, nullptr) : nullptr; note && !isRetracted) {
        const DataEditor::Elements elements{note};
        co_await _document->deleteElements(elements);
    }
    if (text == documentText())
        co_return;
    if (!_annotation)
        _annotation = co_await _document->addAnnotation(_makeNote(text));
    else
        co_await _document->updateAnnotationContents(_annotation, text);
    _step = _document->newestStep();
}
