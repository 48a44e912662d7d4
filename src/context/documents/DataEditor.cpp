#include <context/documents/DataEditor.h>

#include <context/documents/commands/BookmarkCommands.h>
#include <context/documents/commands/ElementCommands.h>
#include <context/documents/commands/FieldCommands.h>
#include <context/documents/commands/PageCommands.h>
#include <document/DataTextReviews.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <framework/Logger.h>

#include <numeric>

namespace {

// Calls `workOnPool` on the thread pool, and returns the exception that it throws, or null. The caller continues on the
// UI thread, after the events that `workOnPool` has sent there, so that all listeners are up to date.
Task<std::exception_ptr> failureOf(std::function<void()> workOnPool)
{
    std::exception_ptr failure;
    co_await toPool();
    try {
        workOnPool();
    } catch (...) {
        failure = std::current_exception();
    }
    co_await toUi();
    co_return failure;
}

std::shared_ptr<DataMarkupBase> withAuthor(const QString& author, std::shared_ptr<DataMarkupBase> annotation)
{
    Guard::isNotNull(annotation, "annotation");
    annotation->setAuthor(author);
    return annotation;
}

// Returns the annotation in the document from which `copy` was created, directly or through other copies. Returns null
// for measurement viewports, which are not annotations.
std::shared_ptr<IPdfAnnotation> originalOf(const std::shared_ptr<IPdfElement>& copy)
{
    auto original = std::dynamic_pointer_cast<IPdfAnnotation>(copy);
    while (const auto record = std::dynamic_pointer_cast<DataAnnotationBase>(original))
        original = record->associatedAnnotation();
    return original;
}

} // namespace

DataEditor::DataEditor(bool requiresSave)
{
    _saved = createSavePoint();
    if (!requiresSave)
        return;
    pushStub(false);
    forceHasChanges();
}

// Creates the command after locking the edits, because its constructor may read the document.
template <class Command, class... A> Task<std::shared_ptr<Command>> DataEditor::apply(A... arguments)
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits();
    co_await toPool();
    Guard::isNotDisposed(_isClosed, "DataEditor");
    const auto command = std::make_shared<Command>(std::move(arguments)...);
    co_await applyLocked(command);
    co_return command;
}

template <class Command, class... A> Task<> DataEditor::applyToPages(A... arguments)
{
    const auto self = sharedFrom(this);
    co_await finishTyping();
    co_await apply<Command>(std::move(arguments)...);
}

Task<> DataEditor::applyToPages(Pages pages, MakeCommand makeCommand)
{
    const auto self = sharedFrom(this);
    co_await finishTyping();
    const auto lock = co_await lockEdits();
    co_await toPool();
    Guard::isNotDisposed(_isClosed, "DataEditor");
    std::vector<quint32> numbers;
    for (const auto& page : pages) // skips deleted pages, which still have their last number
        if (const quint32 number = page->pageNumber(); getPdf()->getPage(number) == page)
            numbers.push_back(number);
    if (!numbers.empty())
        co_await applyLocked(makeCommand(std::move(numbers)));
}

Task<> DataEditor::applyLocked(std::shared_ptr<IDocumentCommand> command)
{
    const auto self = sharedFrom(this);
    const auto edit = beginEdit();
    co_await toPool();
    command->apply(*this);
    co_await toUi();
    addToHistory(command);
}

ScopedRelease DataEditor::beginEdit()
{
    _isEditing = true;
    return ScopedRelease([this] { _isEditing = false; });
}

void DataEditor::addToHistory(std::shared_ptr<IDocumentCommand> command)
{
    _isReplacingStep = false;
    if (command->clearsHistory())
        _history.clear();
    const quint64 id = ++_lastStepId;
    if (command->isUndoable())
        _history.push({id, std::move(command)});
    updateChangeCounts(id, true);
}

// Updates the number of steps between the document and each written file, after a step was done or undone. The number
// decreases if a step that the file contains was done, or if a step that it lacks was undone. Otherwise, the number
// increases.
void DataEditor::updateChangeCounts(quint64 stepId, bool isForward)
{
    std::erase_if(_savePoints, [](const auto& point) { return point.expired(); });
    for (const auto& weak : _savePoints) {
        const auto point = weak.lock();
        const bool isNearer = point->steps.contains(stepId) == isForward;
        isNearer ? --point->changeCount : ++point->changeCount;
    }
    publishChangeCount();
}

// Catches exceptions of listeners. Otherwise, a successful edit would seem to have failed.
void DataEditor::publishChangeCount()
{
    runGuarded([this] { _changeCount.set(_saved->changeCount); });
}

Task<> DataEditor::undo()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits();
    co_await toUi();
    co_await undoLocked();
}

Task<> DataEditor::redo()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits();
    co_await toUi();
    co_await redoLocked();
}

Task<bool> DataEditor::retract(quint64 stepId, bool canRedo)
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits();
    co_await toUi();
    if (_isClosed || !_history.canGoBack() || _history.current().id != stepId)
        co_return false;
    _isReplacingStep = true;
    co_await undoLocked();
    if (!canRedo)
        _history.clearFuture();
    co_return true;
}

Task<> DataEditor::undoLocked()
{
    const auto self = sharedFrom(this);
    if (_isClosed || !_history.canGoBack())
        co_return;
    const auto edit = beginEdit();
    const Step step = _history.current();
    const auto undoStep = [this, step] { step.command->applyInverse(*this); };
    if (const auto failure = co_await failureOf(undoStep)) {
        _history.clear();
        std::rethrow_exception(failure);
    }
    _history.goBack();
    updateChangeCounts(step.id, false);
}

Task<> DataEditor::redoLocked()
{
    const auto self = sharedFrom(this);
    if (_isClosed || !_history.canGoForward())
        co_return;
    const auto edit = beginEdit();
    const Step step = _history.future().front();
    const auto redoStep = [this, step] { step.command->apply(*this); };
    if (const auto failure = co_await failureOf(redoStep)) {
        _history.clearFuture();
        Logger::write(failure, true);
        co_return;
    }
    _history.goForward();
    updateChangeCounts(step.id, true);
}

Task<> DataEditor::setMaxHistoryCount(quint32 max)
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits(); // no step may be removed while it is being undone
    co_await toUi();
    _history.setMaxCount(max);
}

void DataEditor::pushStub(bool needsSave)
{
    if (needsSave)
        return addToHistory(std::make_shared<CommandStub>());
    _history.push({++_lastStepId, std::make_shared<CommandStub>()});
    _saved->steps.insert(_lastStepId);
}

void DataEditor::forceHasChanges()
{
    _saved->changeCount = std::max(_saved->changeCount, quint32(1));
    publishChangeCount();
}

std::shared_ptr<SavePoint> DataEditor::createSavePoint()
{
    const auto point = std::make_shared<SavePoint>();
    for (const Step& step : _history.history())
        point->steps.insert(step.id);
    if (_history.hasCurrent())
        point->steps.insert(_history.current().id);
    _savePoints.push_back(point);
    return point;
}

void DataEditor::resetChangeCounter(std::shared_ptr<SavePoint> saved)
{
    _saved = std::move(saved);
    publishChangeCount();
}

Task<std::shared_ptr<IPdfMarkup>> DataEditor::addAnnotation(std::shared_ptr<DataMarkupBase> annotation)
{
    const MakeAnnotation returnAnnotation = [annotation] { return annotation; };
    return addAnnotation(returnAnnotation);
}

Task<std::shared_ptr<IPdfMarkup>> DataEditor::addAnnotation(MakeAnnotation makeAnnotation)
{
    const CommandAddElements::MakeRecords makeRecords = [makeAnnotation, author = currentAuthor()] {
        const auto annotation = withAuthor(author, makeAnnotation());
        Guard::isTrue(
            annotation->bounds().hasDimensions(), QStringLiteral("Bounds must have dimensions."), "annotation");
        return Elements{annotation};
    };
    const auto command = co_await apply<CommandAddElements>(makeRecords);
    co_return std::dynamic_pointer_cast<IPdfMarkup>(command->newElements().front());
}

Task<DataEditor::Markups> DataEditor::addAnnotations(std::vector<std::shared_ptr<DataMarkupBase>> annotations)
{
    Elements records;
    for (const auto& annotation : annotations)
        records.push_back(withAuthor(currentAuthor(), annotation));
    Markups added;
    for (const auto& element : co_await addElements(records))
        added.push_back(std::dynamic_pointer_cast<IPdfMarkup>(element));
    co_return added;
}

Task<> DataEditor::updateAnnotations(std::vector<std::shared_ptr<DataAnnotationBase>> annotations)
{
    const std::function returnAnnotations = [annotations] { return annotations; };
    co_await apply<CommandUpdateAnnotations>(returnAnnotations);
}

Task<> DataEditor::updateAnnotationContents(std::shared_ptr<IPdfAnnotation> annotation, QString contents)
{
    const std::function makeRecord = [annotation, contents] {
        const auto record = DataAnnotationBase::createFrom(annotation);
        record->setContents(contents);
        return std::vector{record};
    };
    co_await apply<CommandUpdateAnnotations>(makeRecord);
}

Task<> DataEditor::editAnnots(std::vector<std::shared_ptr<const IAnnotEditArgs>> args)
{
    std::erase_if(args, [](const auto& change) { return !change->hasChanges(); });
    if (!args.empty())
        co_await apply<CommandEditAnnots>(std::move(args));
}

Task<> DataEditor::modifyShape(std::shared_ptr<IPdfPolygon> markup, Polygon2D shape)
{
    co_await apply<CommandModifyPolygon>(std::move(markup), std::move(shape));
}

Task<> DataEditor::modifyShape(std::shared_ptr<IPdfLine> markup, Line2D line)
{
    co_await apply<CommandModifyLine>(std::move(markup), line);
}

Task<> DataEditor::clearAnnotations(Range<quint32> pageRange)
{
    co_await applyToPages<CommandClearPageAnnotations>(pageRange);
}

Task<> DataEditor::flattenAnnotations(bool includeForms)
{
    co_await applyToPages<CommandFlattenPage>(Range(quint32(1), std::numeric_limits<quint32>::max()), includeForms);
}

Task<> DataEditor::flattenAnnotations(quint32 pageNumber, bool includeForms)
{
    co_await applyToPages<CommandFlattenPage>(Range(pageNumber, pageNumber), includeForms);
}

Task<> DataEditor::flattenAnnotations(std::vector<std::shared_ptr<IPdfAnnotation>> annotations)
{
    co_await apply<CommandFlattenAnnotations>(std::move(annotations));
}

Task<DataEditor::Elements> DataEditor::addElements(Elements elements)
{
    const CommandAddElements::MakeRecords returnElements = [elements] { return elements; };
    const auto command = co_await apply<CommandAddElements>(returnElements);
    co_return command->newElements();
}

Task<DataEditor::Elements> DataEditor::pasteElements(std::vector<std::shared_ptr<DataPageElementBase>> copies)
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits();
    co_await toPool();
    Guard::isNotDisposed(_isClosed, "DataEditor");
    const auto pages = getPdf()->getPages();
    const auto hasPage = [&](const IPdfElement& element) { return std::ranges::count(pages, element.page()) > 0; };
    Elements elements;
    CommandMoveElements::Requests moves;
    for (const auto& copy : copies) {
        const auto original = originalOf(copy);
        const bool isCut = original && original->objectState() == PdfObjectState::Detached;
        if (!isCut || !hasPage(*original) || !hasPage(*copy)) {
            elements.push_back(copy);
            continue;
        }
        elements.push_back(original);
        const Matrix2D rotation = rotationBetween(*original->page(), *copy->page());
        const Point2D offset = copy->bounds().center() - original->bounds().center().transform(rotation);
        moves.push_back({original, copy->page()->pageNumber(), offset, -1});
    }
    std::ranges::sort(elements, {}, [](const auto& element) { return element->index(); }); // the last element is on top
    const CommandAddElements::MakeRecords returnElements = [elements] { return elements; };
    const auto addition = std::make_shared<CommandAddElements>(returnElements);
    // In this order, undo restores the original z-order, even if other elements of the page were deleted meanwhile.
    CommandSequence::Commands steps{std::make_shared<CommandMoveElements>(std::move(moves)), addition};
    co_await applyLocked(std::make_shared<CommandSequence>(std::move(steps)));
    co_return addition->newElements();
}

Task<> DataEditor::calibratePages(std::vector<std::shared_ptr<IPdfViewport>> viewports)
{
    co_await apply<CommandCalibratePages>(Elements(viewports.begin(), viewports.end()));
}

Task<> DataEditor::deleteElements(Elements elements)
{
    co_await apply<CommandRemoveElements>(std::move(elements));
}

Task<> DataEditor::deleteElementsLocked(Elements elements)
{
    Guard::isNotDisposed(_isClosed, "DataEditor");
    co_await applyLocked(std::make_shared<CommandRemoveElements>(elements));
}

Task<> DataEditor::moveElements(Elements elements, quint32 targetPage, Point2D offset)
{
    co_await apply<CommandMoveElements>(std::move(elements), targetPage, offset);
}

Task<> DataEditor::transformElements(Elements elements, Matrix2D matrix)
{
    co_await apply<CommandTransformElements>(std::move(elements), matrix);
}

Task<> DataEditor::updateElements(Elements elements, std::vector<std::shared_ptr<DataPageElementBase>> newData)
{
    co_await apply<CommandUpdateElements>(std::move(elements), std::move(newData));
}

Task<> DataEditor::eraseTextMarkup(
    std::shared_ptr<IPdfPage> page, std::vector<TextQuad2D> text, std::vector<PdfAnnotationType> kinds)
{
    const auto self = sharedFrom(this);
    const auto lock = co_await lockEdits();
    co_await toPool();
    Guard::isNotDisposed(_isClosed, "DataEditor");
    Rectangle2D region;
    for (const TextQuad2D& quad : text)
        region = region.unite(quad);
    Elements changed;
    Elements emptied;
    std::vector<std::shared_ptr<DataPageElementBase>> records;
    for (const auto& mark : page->searchAnnotations(AnnotationSearchQuery().isAny(kinds).hitTest(region))) {
        const auto record = std::dynamic_pointer_cast<DataTextReviewBase>(DataAnnotationBase::createFrom(mark));
        const auto before = record->regions();
        record->subtractRegions(text);
        if (record->regions().empty())
            emptied.push_back(mark);
        else if (record->regions() != before) {
            changed.push_back(mark);
            records.push_back(record);
        }
    }
    CommandSequence::Commands steps;
    if (!changed.empty())
        steps.push_back(std::make_shared<CommandUpdateElements>(std::move(changed), std::move(records)));
    if (!emptied.empty())
        steps.push_back(std::make_shared<CommandRemoveElements>(emptied));
    if (!steps.empty())
        co_await applyLocked(std::make_shared<CommandSequence>(std::move(steps)));
}

Task<> DataEditor::createPages(PagesAddArgs args)
{
    co_await applyToPages<CommandCreatePages>(std::move(args));
}

Task<> DataEditor::importPages(
    quint32 startingPage, std::vector<quint32> pagesToImport, std::shared_ptr<IPdfDocument> source)
{
    Guard::isPositive(startingPage, "startingPage");
    if (!pagesToImport.empty())
        co_await applyToPages<CommandImportPages>(startingPage, std::move(pagesToImport), std::move(source));
}

Task<> DataEditor::rotatePages(PagesRotateArgs pagesRotations)
{
    co_await applyToPages<CommandRotatePages>(std::move(pagesRotations));
}

Task<> DataEditor::deletePages(PagesDeleteArgs pagesDeletions)
{
    co_await applyToPages<CommandDeletePages>(std::move(pagesDeletions));
}

Task<> DataEditor::duplicatePages(PagesDuplicateArgs duplications)
{
    if (!duplications.pageNumbers.empty())
        co_await applyToPages<CommandDuplicatePages>(std::move(duplications));
}

Task<> DataEditor::reorderPages(PagesReorderArgs args)
{
    co_await applyToPages<CommandReorderPages>(std::move(args));
}

Task<> DataEditor::rotatePages(Pages pages, RotationDirection direction)
{
    return applyToPages(std::move(pages), [direction](std::vector<quint32> numbers) {
        return std::make_shared<CommandRotatePages>(
            PagesRotateArgs(std::move(numbers), PageRotation::Clockwise90, direction));
    });
}

Task<> DataEditor::deletePages(Pages pages)
{
    return applyToPages(std::move(pages), [](std::vector<quint32> numbers) {
        return std::make_shared<CommandDeletePages>(PagesDeleteArgs(std::move(numbers)));
    });
}

Task<> DataEditor::duplicatePages(Pages pages)
{
    return applyToPages(std::move(pages), [](std::vector<quint32> numbers) {
        const quint32 last = std::ranges::max(numbers);
        return std::make_shared<CommandDuplicatePages>(PagesDuplicateArgs(std::move(numbers), last + 1));
    });
}

Task<> DataEditor::reorderPages(Pages pages)
{
    return applyToPages(std::move(pages), [](std::vector<quint32> numbers) {
        auto positions = numbers;
        std::ranges::sort(positions);
        std::vector<quint32> before(positions.back() - positions.front() + 1);
        std::iota(before.begin(), before.end(), positions.front());
        auto after = before;
        for (std::size_t i = 0; i < positions.size(); ++i)
            after[positions[i] - positions.front()] = numbers[i];
        return std::make_shared<CommandReorderPages>(PagesReorderArgs(std::move(before), std::move(after)));
    });
}

Task<> DataEditor::clearAnnotations(std::shared_ptr<IPdfPage> page)
{
    return applyToPages({std::move(page)}, [](const std::vector<quint32>& numbers) {
        return std::make_shared<CommandClearPageAnnotations>(Range(numbers.front(), numbers.front()));
    });
}

Task<> DataEditor::flattenAnnotations(std::shared_ptr<IPdfPage> page, bool includeForms)
{
    return applyToPages({std::move(page)}, [includeForms](const std::vector<quint32>& numbers) {
        return std::make_shared<CommandFlattenPage>(Range(numbers.front(), numbers.front()), includeForms);
    });
}

Task<std::shared_ptr<IPdfBookmark>> DataEditor::addBookmark(std::shared_ptr<DataBookmark> data)
{
    const auto command = co_await apply<CommandAddBookmark>(std::move(data));
    co_return command->newBookmark();
}

Task<> DataEditor::updateBookmark(std::shared_ptr<IPdfBookmark> bookmark, std::shared_ptr<DataBookmark> data)
{
    co_await apply<CommandUpdateBookmark>(std::move(bookmark), std::move(data));
}

Task<> DataEditor::deleteBookmark(std::shared_ptr<IPdfBookmark> bookmark)
{
    co_await apply<CommandDeleteBookmark>(std::move(bookmark));
}

Task<> DataEditor::updateTextBox(std::shared_ptr<IPdfWidgetTextBox> textBox, QString newValue)
{
    co_await apply<CommandUpdateTextBox>(std::move(textBox), std::move(newValue));
}

Task<> DataEditor::updateCheckBox(std::shared_ptr<IPdfWidgetCheckBox> checkBox, bool isChecked)
{
    co_await apply<CommandUpdateCheckBox>(std::move(checkBox), isChecked);
}

Task<> DataEditor::updateRadioButton(std::shared_ptr<IPdfWidgetRadioButton> radioButton, bool isSelected)
{
    co_await apply<CommandUpdateRadioButton>(std::move(radioButton), isSelected);
}

Task<> DataEditor::updateComboBox(std::shared_ptr<IPdfWidgetComboBox> comboBox, std::vector<QString> selected)
{
    co_await apply<CommandUpdateComboBox>(std::move(comboBox), std::move(selected));
}

Task<int> DataEditor::importXfdf(QByteArray content)
{
    const auto command = co_await apply<CommandImportXfdf>(std::move(content));
    co_return command->skippedCount();
}
