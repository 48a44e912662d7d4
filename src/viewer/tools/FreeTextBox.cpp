#include <viewer/tools/FreeTextBox.h>

#include <context/IAppContext.h>
#include <context/INotification.h>
#include <document/DataTexts.h>
#include <drawing/Conversions.h>
#include <geometry/FrameworkSettings.h>
#include <geometry/ICanvasService.h>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <viewer/DocumentViewer.h>
#include <viewer/forms/DocumentFormField.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/ViewerItems.h>

namespace {

// Rotation that makes text upright for the reader.
Angle textRotation(const DocumentViewerPage& page)
{
    return -Angle(page.page()->rotation());
}

} // namespace

void FreeTextBox::open(DocumentViewer& viewer, const std::shared_ptr<DocumentViewerPage>& page,
    std::shared_ptr<Tool> tool, const Rectangle2D& bounds)
{
    const auto box = makeShared<FreeTextBox>(viewer, page, std::move(tool), bounds);
    box->_item = createItem(viewer, "tools/TypingField.qml", {{"box", QVariant::fromValue(box.get())}});
    if (!box->_item)
        return;
    page->placeRotated(*box->_item, bounds, textRotation(*page));
    connect(&viewer, &QQuickItem::heightChanged, box.get(),
        [&viewer, page, bounds] { viewer.keepRegionVisible(static_cast<quint32>(page->pageNumber()), bounds); });
    box->_document->openEditors.add(box);
    box->_item->forceActiveFocus(Qt::MouseFocusReason);
}

FreeTextBox::FreeTextBox(DocumentViewer& viewer, std::shared_ptr<DocumentViewerPage> page, std::shared_ptr<Tool> tool,
    const Rectangle2D& bounds)
    : _viewer(&viewer), _page(std::move(page)), _document(viewer.document()), _tool(std::move(tool)), _bounds(bounds)
{
}

FreeTextBox::~FreeTextBox()
{
    close();
}

bool FreeTextBox::isNightMode() const
{
    return _viewer && _viewer->isNightMode();
}

void FreeTextBox::close()
{
    if (_item && _viewer && _item->hasFocus())
        _viewer->setFocus(true); // otherwise no item would have the focus when the user returns to the document
    if (_item)
        _page->unplace(*_item);
    _item.reset();
}

void FreeTextBox::format(QQuickTextDocument* document) const
{
    QTextDocument& text = *document->textDocument();
    QTextBlockFormat line;
    line.setLineHeight(ICanvasService::lineHeight * text.defaultFont().pixelSize(), QTextBlockFormat::FixedHeight);
    bool isFormatted = true;
    for (QTextBlock block = text.begin(); block.isValid(); block = block.next())
        isFormatted = isFormatted && block.blockFormat().lineHeight() == line.lineHeight();
    if (isFormatted || text.isRedoAvailable()) // a change of the format would clear the redo history
        return;

    // Undo must not revert only the line height. So this change is joined to the previous edit or, without one, removed
    // from the undo history.
    const bool isFirstEdit = !text.isUndoAvailable();
    QTextCursor all(&text);
    all.joinPreviousEditBlock();
    all.select(QTextCursor::Document);
    all.mergeBlockFormat(line);
    all.endEditBlock();
    if (isFirstEdit)
        text.clearUndoRedoStacks();
}

void FreeTextBox::scrollToCaret()
{
    if (!_viewer || !_item || !_item->hasActiveFocus())
        return;
    const QQuickItem* const area = _item->scopedFocusItem();
    const QRectF caret = _item->mapRectFromItem(area, area->property("cursorRectangle").toRectF());
    keepOnPage(caret.bottom());
    const auto toPage = DocumentViewerPage::decomposePageRegion(_bounds, textRotation(*_page)).second;
    const Rectangle2D place = toPortable(caret).transform(toPage).bounds();
    const auto number = static_cast<quint32>(_page->pageNumber());
    if (!_viewer->isRegionVisible(number, place) && _page->cropBounds().intersectsWith(place))
        _viewer->showRegion(number, place);
}

// Writes the text to the document in the next iteration of the event loop, because the focus is still changing.
void FreeTextBox::leave()
{
    postToUi([weak = std::weak_ptr(sharedFrom(this))] {
        if (const auto self = weak.lock()) {
            const Task<> leaving = self->_document->openEditors.awaitStored({self->commit()});
            DocumentFormField::withoutFailure(leaving).forget(); // the user has already been notified
        }
    });
}

void FreeTextBox::finish()
{
    if (_viewer)
        _viewer->forceActiveFocus();
}

// Closes the text box without keeping its text. If the text is already in the document, `write` deletes it there as a
// separate undo step, so that the user can undo that.
void FreeTextBox::discard()
{
    _isDiscarded = _step != 0;
    if (!_isDiscarded)
        _text.clear();
    finish();
}

Task<> FreeTextBox::commit()
{
    if (!_writing || _writing->isDone())
        _writing = write();
    return *_writing;
}

Task<> FreeTextBox::write()
{
    const auto self = sharedFrom(this);
    // Continues in a later iteration of the event loop, because the text field may still be handling a key press. It
    // must not be destroyed before.
    co_await toPool();
    co_await toUi();
    if (!_item) // already closed
        co_return;
    co_await store();
    if (_isDiscarded && _stored) {
        const DataEditor::Elements elements{_stored};
        co_await _document->deleteElements(elements);
    }
    const auto page = DocumentViewerPage::decomposePageRegion(_page->page()->cropBounds(), textRotation(*_page)).first;
    const bool isCut = _stored && !_isDiscarded && _item->property("textHeight").toDouble() > page.height();
    close();
    _document->openEditors.remove(*this);
    if (isCut && _viewer && _viewer->context())
        _viewer->context()->notifications().showAlert(QStringLiteral("Only the beginning is shown"),
            QStringLiteral(
                "The text is too long for the page. Make the box wider or the font smaller to show more of it."),
            SeverityLevel::Warning);
}

void FreeTextBox::type(const QString& text, QQuickTextDocument* document)
{
    format(document); // Qt inserts pasted paragraphs without a line height
    if (text == _text)
        return;
    // If one edit removes most of the text, that may be an accident. So the stored text stays in the undo history.
    if (text.size() < _text.size() / 2 && !document->textDocument()->isRedoAvailable())
        _replacedStep = std::exchange(_step, 0);
    const bool wasEmpty = std::exchange(_text, text).isEmpty();
    if (wasEmpty || text.isEmpty()) {
        // While the box is still open, the user may already select color and size for the next text. Only an empty box
        // adopts them.
        _style = text.isEmpty()
            ? _tool
            : Tool::createNew(_tool->type, _tool->opacity.value(), _tool->thickness.value(), _tool->color.value());
        Q_EMIT styleChanged();
    }
    _document->openEditors.onTyping();
    Q_EMIT isStoredChanged();
    if (_stored)
        removeOutdated().forget();
}

// Removes the annotation when the user continues to type. Otherwise, the old text would be visible behind the new one.
Task<> FreeTextBox::removeOutdated()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _storing.lock();
    co_await toUi();
    if (!isStored())
        co_await removeStored();
}

Task<> FreeTextBox::removeStored()
{
    const auto stored = std::exchange(_stored, nullptr);
    _storedText.clear();
    if (!stored || co_await _document->retract(_step))
        co_return;
    const DataEditor::Elements elements{stored};
    co_await _document->deleteElements(elements);
    _replaced = stored;
    _deletion = _document->newestStep();
}

Task<> FreeTextBox::store()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _storing.lock();
    co_await toUi();
    if (!_item || _storedText == _text)
        co_return;
    co_await removeStored();
    const QString text = _text;
    const UFloat fontSize = _style->thickness.value();
    const ColorComponents color = _style->colorWithOpacity();
    const auto replaced = std::dynamic_pointer_cast<IPdfFreeText>(_replaced);
    const bool isUndone =
        replaced && replaced->contents() == text && replaced->fontSize() == fontSize && replaced->foreground() == color;
    // If the user has undone the replacement of the text, restores its annotation. A new one would be a separate step.
    if (isUndone && co_await _document->retract(_deletion)) {
        _stored = _replaced;
        _step = _replacedStep;
        _storedText = text;
    } else if (!text.trimmed().isEmpty()) {
        const auto record = DataFreeText::createNew(_page->page(), text, textBounds(), fontSize, color);
        const auto preview = _page->preview(*record);
        try {
            _stored = co_await _document->addAnnotation(record);
        } catch (const std::exception&) {
            preview->clear();
            if (_viewer)
                _viewer->notifyFailure(QStringLiteral("Your text could not be added to the document."));
            throw;
        }
        _step = _document->newestStep();
        _storedText = text;
    }
    if (text != _text) // the user has continued typing
        co_return co_await removeStored();
    Q_EMIT isStoredChanged();
}

// Text beyond this height would not be visible on the page.
double FreeTextBox::maxHeight() const
{
    return _page->page()->cropBounds().longestSide();
}

// Moves the field up if its text extends below the page, as far as there is room.
void FreeTextBox::keepOnPage(double textHeight)
{
    const auto toPage = DocumentViewerPage::decomposePageRegion(_bounds, textRotation(*_page)).second;
    const Rectangle2D page = _page->page()->cropBounds().transform(toPage.inverse()).bounds(); // in field coordinates
    const double missing = std::min(textHeight - page.maxY(), -page.minY());
    if (missing <= 0)
        return;
    _bounds = _bounds + (Point2D(0, -missing).transform(toPage) - Point2D().transform(toPage));
    _page->placeRotated(*_item, _bounds, textRotation(*_page));
}

// Bounds of the text on the page. The text field rounds the glyph widths of small fonts, so the text on the page may
// wrap earlier and need another line.
Rectangle2D FreeTextBox::textBounds()
{
    const QQuickItem* const area = _item->scopedFocusItem();
    QRectF typed = _item->mapRectFromItem(area, QRectF({}, area->size()));
    const ICanvasService& canvas = FrameworkSettings::canvas();
    const double fontSize = _style->thickness.value();
    const double line = ICanvasService::lineHeight * fontSize;
    const auto glyphs =
        canvas.createText(_text, QStringLiteral("Arial"), fontSize, Dimensions(typed.width(), maxHeight()), Matrix2D());
    const Rectangle2D ink = canvas.computeBounds(glyphs, 0);
    const double drawn = std::ceil(ink.maxY() / line) * line;
    typed.setHeight(std::min(std::max(typed.height(), drawn), maxHeight()));
    typed.setTop(typed.top() + std::min(0.0, ink.minY())); // stacked diacritics, as in "Ế", extend above the field
    keepOnPage(drawn);
    const auto toPage = DocumentViewerPage::decomposePageRegion(_bounds, textRotation(*_page)).second;
    return toPortable(typed).transform(toPage).bounds();
}
