#include <presentation/document/DocClipboard.h>

#include <context/INotification.h>
#include <document/DataShapes.h>
#include <document/DataTexts.h>
#include <framework/Delay.h>
#include <geometry/FrameworkSettings.h>
#include <presentation/document/DocVM.h>
#include <presentation/RunCommand.h>

using namespace std::chrono_literals;

namespace {

constexpr double maxFraction = 0.9; // largest size of new images and text boxes, relative to the page

// Converts an offset on the displayed page, which may be rotated, to the coordinates of the page.
Point2D toPageOffset(const IPdfPage& page, const Point2D& offset)
{
    return offset.transform(Matrix2D::createRotation(-Angle(page.rotation())));
}

template <class T> Rectangle2D boundsOf(const T& elements)
{
    Rectangle2D bounds;
    for (const auto& element : elements)
        bounds = bounds.isEmpty() ? element->bounds() : bounds.unite(element->bounds());
    return bounds;
}

using Copies = std::vector<std::shared_ptr<DataPageElementBase>>;

// Moves copies onto the page if one of them is completely outside of it. First moves all copies together by the
// shortest distance, to keep their arrangement. Then moves those again that are still outside. With `areWhole`, copies
// that are cut off by the edge of the page also count as outside if the page is large enough for them. Returns whether
// copies were moved.
bool moveIntoPage(const Rectangle2D& shown, Copies copies, bool areWhole)
{
    const auto isShown = [&](const auto& copy) {
        const Rectangle2D bounds = copy->bounds();
        const bool fits = bounds.width() <= shown.width() && bounds.height() <= shown.height();
        return areWhole && fits ? shown.contains(bounds) : bounds.intersectsWith(shown);
    };
    if (std::ranges::all_of(copies, isShown))
        return false;
    const Rectangle2D bounds = boundsOf(copies);
    const auto shortestOffset = [](double toStart, double toEnd) {
        return std::clamp(0.0, std::min(toStart, toEnd), std::max(toStart, toEnd));
    };
    const Point2D offset(shortestOffset(shown.minX() - bounds.minX(), shown.maxX() - bounds.maxX()),
        shortestOffset(shown.minY() - bounds.minY(), shown.maxY() - bounds.maxY()));
    for (const auto& copy : copies)
        copy->transform(Matrix2D::createTranslation(offset));
    if (std::erase_if(copies, isShown) > 0)
        moveIntoPage(shown, std::move(copies), areWhole);
    else if (copies.size() > 1) // the page lies in a gap between the copies, so each is moved separately
        for (const auto& copy : copies)
            moveIntoPage(shown, {copy}, areWhole);
    return true;
}

QString notReadable(const QString& name)
{
    return QStringLiteral("%1 cannot be read.").arg(name);
}

// Creates a text box in the middle of the page. For a long text, the square box grows down to the edge of the page,
// then upwards. If that is not enough, it also gets nearly the width of the page. Truncates a text that still does not
// fit, because the rest would not be visible, and a text of more than 20,000 characters, because the outlines of a
// whole book would fill the memory.
std::shared_ptr<DataMarkupBase> createText(const std::shared_ptr<IPdfPage>& page, QString& text)
{
    constexpr double size = 200;
    constexpr double fontSize = 12;
    constexpr double lineHeight = ICanvasService::lineHeight * fontSize;
    constexpr double unlimited = 1e6;
    constexpr double minCharacterWidth = 2;
    const auto& canvas = FrameworkSettings::canvas();
    const Rectangle2D shown = page->cropBounds();
    const Point2D corner = toPageOffset(*page, {shown.width(), shown.height()});
    const double pageHeight = std::abs(corner.y);
    const double maxLines = std::max(1.0, std::floor(pageHeight / lineHeight));
    double width = size;
    const auto maxCharacters = [&] {
        return static_cast<qsizetype>(std::min(20'000.0, maxLines * width / minCharacterWidth));
    };
    const auto countLines = [&] {
        const auto outlines =
            canvas.createText(text, QStringLiteral("Arial"), fontSize, Dimensions(width, unlimited), Matrix2D());
        return std::ceil(canvas.computeBounds(outlines, 0).maxY() / lineHeight);
    };
    if (text.size() > maxCharacters() || countLines() > maxLines)
        width = std::max(size, maxFraction * std::abs(corner.x));
    text.truncate(maxCharacters());
    double lines = countLines();
    for (; lines > maxLines; lines = countLines())
        text.truncate(static_cast<qsizetype>(text.size() * maxLines / lines));
    const Point2D extent = toPageOffset(*page, {width, size});
    Rectangle2D box(shown.center(), std::abs(extent.x), std::abs(extent.y));
    if (const double missingHeight = lines * lineHeight - size; missingHeight > 0)
        box = box.unite(box.translate(toPageOffset(*page, {0, -missingHeight})))
                  .translate(toPageOffset(*page, {0, std::max(0.0, missingHeight - (pageHeight - size) / 2)}));
    return DataFreeText::createNew(page, text, box, fontSize, 0xFF000000);
}

} // namespace

DocClipboard::DocClipboard(DocVM& document) : _document(document), _presentation(document.presentation()) { }

DocClipboard::Elements DocClipboard::copyableElements() const
{
    auto elements = _document.selectedElements.items();
    std::erase_if(elements, [](const auto& element) { return !SelectionMenuVM::canCopy(*element); });
    return elements;
}

void DocClipboard::copy()
{
    const auto& selectedText = _document.selectedText;
    auto elements = copyableElements();
    if (elements.empty() && selectedText.isEmpty())
        return;
    *_copiedElements = std::move(elements);
    _moved = {};
    if (selectedText.isEmpty()) {
        _presentation.clipboard->clear(); // otherwise, paste() would prefer its old content
        return;
    }
    QString text;
    for (const auto& selection : selectedText)
        text += selection->toString();
    _presentation.clipboard->addText(text);
}

void DocClipboard::cut()
{
    auto elements = copyableElements();
    if (elements.empty())
        return;
    copy();
    _document.select(std::move(elements));
    _document.commandDeleteSelectedElements.execute();
}

Task<> DocClipboard::paste()
{
    const auto self = sharedFrom(&_document);
    auto pending = beginPaste();
    const auto lock = co_await _pasteLock.lock();
    const auto page = _document.targetPage();
    if (!page)
        co_return;
    const auto work = [&] { return pasteOnto(page, pending); };
    co_await runReportingErrors(_presentation.context, _document, QStringLiteral("Unable to paste"), work);
}

DocClipboard::PendingPaste DocClipboard::beginPaste()
{
    auto pending = std::make_shared<bool>(true);
    _pendingPastes.push_back(pending);
    _sinceLatestPaste.start();
    return pending;
}

bool DocClipboard::completePaste(PendingPaste& pending)
{
    const auto ended = std::exchange(pending, nullptr);
    return !ended || *ended;
}

bool DocClipboard::cancelPending()
{
    std::erase_if(_pendingPastes, [](const auto& pending) { return pending.expired(); });
    if (_pendingPastes.empty())
        return false;
    *_pendingPastes.back().lock() = false;
    _pendingPastes.pop_back();
    return true;
}

// Pastes the content of the system clipboard, or else the elements that were copied in this program. copy() replaces or
// clears the content of the system clipboard, so any content there is newer than these elements. Shows a message about
// content that cannot be pasted.
Task<> DocClipboard::pasteOnto(std::shared_ptr<IPdfPage> page, PendingPaste& pending)
{
    QStringList failures;
    const auto copied = *_copiedElements;
    const auto clips = co_await readClipboard(page, failures);
    if (!clips.empty() && !completePaste(pending))
        co_return;
    const auto pasted = co_await addPasted(clips, failures);
    if (_document.contextDoc()->isClosed()) // the user has closed the document, and needs no message
        co_return;
    if (!failures.isEmpty())
        _presentation.context.notifications().showAlert(
            QStringLiteral("Unable to paste"), failures.join(QStringLiteral("\n\n")), SeverityLevel::Error);
    if (pasted.empty()) {
        if (failures.isEmpty())
            co_await pasteCopies(page, pending);
        co_return;
    }
    selectAndShow({pasted.begin(), pasted.end()}, page);
    if (*_copiedElements == copied) // otherwise, the user has copied other elements meanwhile
        _copiedElements->clear();
}

// Adds all clips in one undo step. If the document rejects one of them, such as a truncated image, adds each clip in a
// step of its own.
Task<DataEditor::Markups> DocClipboard::addPasted(std::vector<Clip> clips, QStringList& failures)
{
    DataEditor::Markups added;
    if (clips.empty())
        co_return added;
    const auto editor = _document.getDataEditor();
    std::vector<Record> records;
    std::ranges::transform(clips, std::back_inserter(records), &Clip::record);
    try {
        co_return co_await editor->addAnnotations(records);
    } catch (...) { // the loop below finds out which clip has failed, and reports it
    }
    for (const Clip& clip : clips) {
        try {
            added.push_back(co_await editor->addAnnotation(clip.record));
        } catch (...) {
            Logger::write(std::current_exception(), true);
            failures << notReadable(clip.name);
        }
    }
    co_return added;
}

// Selects the added elements, and scrolls to them unless some are visible. Does neither if the user has continued to
// write after the paste command, because the next stroke would move the selection, or would be drawn at another place
// than intended.
void DocClipboard::selectAndShow(const Elements& added, const std::shared_ptr<IPdfPage>& page)
{
    const IUserActivity& userActivity = _presentation.context.userActivity();
    constexpr auto betweenStrokes = 250ms; // a user who pastes so soon after a stroke is still writing
    if (userActivity.isWriting()
        && userActivity.idleTime() <= std::chrono::milliseconds(_sinceLatestPaste.elapsed()) + betweenStrokes)
        return;
    _document.select(added);
    const Rectangle2D bounds = boundsOf(added);
    auto* const view = _document.contextDoc()->view();
    if (view && !view->isRegionVisible(page->pageNumber(), bounds))
        view->showRegion(page->pageNumber(), bounds);
}

// Pastes copies of the elements that were copied in this program. On the page of its original, a copy is moved a
// little, so that it does not hide the original. On other pages, and if the original was cut, the copy is displayed at
// the same position as the original was. The next paste copies the pasted elements, so that it is moved further.
Task<> DocClipboard::pasteCopies(std::shared_ptr<IPdfPage> page, PendingPaste& pending)
{
    const auto copied = *_copiedElements;
    auto sources = copied;
    if (sources.empty())
        co_return;
    MovedPaste moved;
    if (sources == _moved.pasted) {
        if (sources.front()->page() == page)
            moved.sources = _moved.sources; // for other pages, where the copies need their original position
        else
            sources = _moved.sources;
    }
    co_await toPool();
    const auto offset = Matrix2D::createTranslation(toPageOffset(*page, {10, -10}));
    const Matrix2D toDisplay = page->defaultMatrix();
    const auto isWhole = [&](const auto& source) {
        return source->page() && source->page() != page && source->page()->cropBounds().contains(source->bounds());
    };
    const bool areWhole = std::ranges::all_of(sources, isWhole);
    Copies copies;
    for (const auto& source : sources) {
        const auto copy = DataPageElementBase::createCopy(source, true);
        const Matrix2D sourceToDisplay = source->page() ? source->page()->defaultMatrix() : Matrix2D();
        if (source->page() == page && source->objectState() != PdfObjectState::Detached)
            copy->transform(offset);
        else if (sourceToDisplay != toDisplay)
            copy->transform(sourceToDisplay * toDisplay.inverse());
        copy->setPage(page);
        copies.push_back(copy);
    }
    if (moveIntoPage(page->cropBounds(), copies, areWhole) && moved.sources.empty())
        for (const auto& source : sources)
            moved.sources.push_back(DataPageElementBase::createCopy(source, true));
    co_await toUi();
    if (!completePaste(pending))
        co_return;
    const auto pasted = co_await _document.getDataEditor()->pasteElements(copies);
    selectAndShow(pasted, page);
    if (*_copiedElements != copied) // the user has copied other elements meanwhile
        co_return;
    if (!moved.sources.empty())
        moved.pasted = pasted;
    _moved = std::move(moved);
    *_copiedElements = pasted;
}

// Replaces the copied elements by records, which can still be pasted after the document is closed.
Task<> DocClipboard::replaceCopiesByRecords()
{
    const auto copied = *_copiedElements;
    const auto isLive = [](const auto& element) { return element->objectState() != PdfObjectState::New; };
    if (std::ranges::none_of(copied, isLive))
        co_return;
    co_await toPool();
    auto records = copied;
    for (auto& element : records) {
        if (!isLive(element))
            continue;
        const auto record = DataPageElementBase::createCopy(element, true);
        if (element->objectState() == PdfObjectState::Detached) { // it was cut
            // A record without a page has the coordinates of the displayed page.
            record->transform(element->page()->defaultMatrix());
            record->setPage(nullptr);
        }
        element = record;
    }
    co_await toUi();
    if (*_copiedElements == copied)
        *_copiedElements = std::move(records);
}

Task<std::vector<DocClipboard::Clip>> DocClipboard::readClipboard(std::shared_ptr<IPdfPage> page, QStringList& failures)
{
    struct ClipSource {
        QString failure; // for the log
        QString name;
        Task<Record> record;
        // Ignored if the clipboard also contains text, because spreadsheets, for example, add an image of the text.
        bool isFallback = false;
    };
    std::vector<ClipSource> sources;
    sources.push_back({QStringLiteral("Failed to paste text from clipboard."), QStringLiteral("The copied text"),
        createTextFromClipboard(page)});
    // Started before the copied files are checked, because that may take long, and the user may copy something else
    // meanwhile.
    const auto picture = createImageFromClipboard(page);
    // Without a time limit, an unresponsive network mount would block all later pastes, too. The limit must be shorter
    // than that of `readX11Clipboard`, after which the clipboard of an unresponsive program seems to be empty.
    const auto copiedFiles = _presentation.clipboard->tryGetImages();
    if (!co_await isDoneWithin(9s, copiedFiles))
        throw StorageError(
            QStringLiteral("The application, disk or network with the copied content is not responding."));
    const auto supportedTypes = _presentation.storage->supportedImageFileTypes();
    for (const auto& file : co_await copiedFiles) {
        const QString name = QStringLiteral("“%1”").arg(file->name());
        if (std::ranges::find(supportedTypes, file->extension().toLower()) == supportedTypes.end())
            failures << QStringLiteral("%1 is not a JPEG, PNG or TIFF picture.").arg(name);
        else
            sources.push_back(
                {QStringLiteral("Failed to paste image files from clipboard."), name, createImageFromFile(file, page)});
    }
    sources.push_back({QStringLiteral("Failed to paste bitmap from clipboard."), QStringLiteral("The copied picture"),
        picture, true});

    std::vector<Clip> clips;
    bool hasText = false;
    for (const ClipSource& source : sources) {
        if (source.isFallback && hasText)
            continue;
        try {
            if (const auto record = co_await source.record)
                clips.push_back({source.name, record});
            hasText |= &source == &sources.front() && !clips.empty();
        } catch (...) {
            Logger::write(std::current_exception(), true, source.failure);
            failures << notReadable(source.name);
        }
    }
    co_return clips;
}

Task<DocClipboard::Record> DocClipboard::createTextFromClipboard(std::shared_ptr<IPdfPage> page)
{
    const auto self = sharedFrom(&_document); // if the caller fails, this task continues, and needs the document
    const auto text = co_await _presentation.clipboard->tryGetText();
    if (!text || text->isEmpty())
        co_return nullptr;
    co_await toPool();
    QString shown = *text;
    auto record = createText(page, shown);
    if (shown.size() < text->size() && !_document.contextDoc()->isClosed()) {
        co_await toUi();
        const auto message = QStringLiteral("The text is too long for the page.");
        _presentation.context.notifications().showAlert(
            QStringLiteral("Only the beginning was pasted"), message, SeverityLevel::Warning);
    }
    co_return record;
}

// Returns the largest bounds for a new image, in the middle of the page. If neither the whole width nor the whole
// height of the page is visible, the bounds are in the middle of the visible part, so that the user can see the whole
// image.
Rectangle2D DocClipboard::maxImageBounds(const IPdfPage& page) const
{
    constexpr double maxVisibleFraction = 0.5; // largest size of a new image, relative to the visible part of the page
    constexpr double nearlyWhole = 0.99; // tolerance for rounded scroll positions
    const Rectangle2D bounds = page.cropBounds();
    const auto* const view = _document.contextDoc()->view();
    const Rectangle2D visible = view ? view->visiblePart(page.pageNumber()).intersect(bounds) : Rectangle2D();
    const bool isZoomedIn = visible.hasDimensions() && visible.width() < nearlyWhole * bounds.width()
        && visible.height() < nearlyWhole * bounds.height();
    return isZoomedIn ? visible.scale(maxVisibleFraction, visible.center())
                      : bounds.scale(maxFraction, bounds.center());
}

Task<DocClipboard::Record> DocClipboard::createImageFromClipboard(std::shared_ptr<IPdfPage> page)
{
    const Rectangle2D maxBounds = maxImageBounds(*page);
    const auto image = co_await _presentation.clipboard->tryGetBitmap(ImageFormat::Png);
    if (!image || !image->stream || image->width == 0 || image->height == 0)
        co_return nullptr;
    co_await toPool();
    co_return DataRectangle::createNewImage(page, maxBounds, /*forceMaxBounds=*/false, /*isUpright=*/true,
        image->stream->readAll(), image->width, image->height, PhotoOrientation::Normal);
}

Task<DocClipboard::Record> DocClipboard::createImageFromFile(
    std::shared_ptr<IFile> file, std::shared_ptr<IPdfPage> page)
{
    if (!page)
        co_return nullptr;
    const Rectangle2D maxBounds = maxImageBounds(*page);
    const auto content = co_await readBytes(file);
    const auto properties = co_await file->getImageProperties();
    co_await toPool();
    co_return DataRectangle::createNewImage(
        page, maxBounds, /*forceMaxBounds=*/false, /*isUpright=*/true, content, properties);
}

Task<> DocClipboard::insertFromFile()
{
    co_await insertImage(
        co_await _presentation.storage->browseForFile(_presentation.storage->supportedImageFileTypes()));
}

Task<> DocClipboard::insertFromCamera()
{
    co_await insertImage(co_await _presentation.camera->capturePhoto());
}

Task<> DocClipboard::insertImage(std::shared_ptr<IFile> file)
{
    if (!file) // the user has canceled
        co_return;
    auto pending = beginPaste();
    std::shared_ptr<IPdfMarkup> added;
    try {
        const auto record = co_await createImageFromFile(file, _document.targetPage());
        if (!record || !completePaste(pending))
            co_return;
        added = co_await _document.getDataEditor()->addAnnotation(record);
    } catch (const CanceledError&) {
        throw;
    } catch (const InvalidOperationError&) {
        throw;
    } catch (const StorageError&) {
        throw;
    } catch (...) { // such as EngineError, which has no message for the user
        Logger::write(std::current_exception(), true);
        throw FormatError(
            QStringLiteral("“%1” cannot be inserted. It is damaged, or it is not a JPEG, PNG or TIFF picture.")
                .arg(file->name()));
    }
    selectAndShow({added}, added->page());
}
