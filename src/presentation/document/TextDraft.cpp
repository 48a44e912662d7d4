#include <presentation/document/TextDraft.h>

#include <framework/Hold.h>

TextDraft::TextDraft(std::shared_ptr<ContextDoc> document, Sheet sheet, std::shared_ptr<IPdfMarkup> annotation)
    : _document(std::move(document)), _sheet(std::move(sheet)), _annotation(std::move(annotation)), _before(stored())
{
    _sheet->setText(_before);
}

TextDraft::TextDraft(std::shared_ptr<ContextDoc> document, Sheet sheet, MakeNote makeNote)
    : _document(std::move(document)), _sheet(std::move(sheet)), _makeNote(std::move(makeNote))
{
}

Task<> TextDraft::write(IModalService& modal)
{
    const auto self = shared_from_this();
    _document->openEditors.keep(self);
    const Hold leaving([this] { _document->openEditors.drop(*this); });
    const auto noteTyping = [document = _document] { document->openEditors.noteTyping(); };
    const auto typing = QObject::connect(_sheet.get(), &TextEntryViewModel::textChanged, noteTyping);
    std::exception_ptr cancellation;
    try {
        co_await modal.enqueue(_sheet);
    } catch (...) {
        cancellation = std::current_exception();
    }
    QObject::disconnect(typing);
    const std::vector texts{store()};
    co_await _document->openEditors.end(texts);
    if (cancellation)
        std::rethrow_exception(cancellation);
}

Task<> TextDraft::commit()
{
    (_sheet->commandSubmit.isEnabled() ? _sheet->commandSubmit : _sheet->commandCancel).execute();
    return store();
}

QString TextDraft::wanted() const
{
    const bool isGivenUp = _sheet->task().isCanceled() || _sheet->isDeleted() || _sheet->text().trimmed().isEmpty();
    return isGivenUp ? _before : _sheet->text();
}

Task<> TextDraft::store()
{
    const auto self = shared_from_this();
    const auto turn = co_await _storing.lock();
    co_await toUi();
    const QString text = wanted();
    if (text == stored())
        co_return;
    const bool isRetracted = co_await _document->retract(std::exchange(_step, 0));
    if (const auto note = _makeNote ? std::exchange(_annotation, nullptr) : nullptr; note && !isRetracted) {
        const DataEditor::Elements elements{note};
        co_await _document->deleteElements(elements);
    }
    if (text == stored())
        co_return;
    if (!_annotation)
        _annotation = co_await _document->addAnnotation(_makeNote(text));
    else
        co_await _document->updateAnnotationContents(_annotation, text);
    _step = _document->newestStep();
}
