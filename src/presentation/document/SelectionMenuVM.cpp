#include <presentation/document/SelectionMenuVM.h>

#include <context/INotification.h>
#include <document/DataTextReviews.h>
#include <document/DataViewport.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <presentation/dialogs/ViewportFormViewModel.h>
#include <presentation/document/TextDraft.h>

namespace {

using Elements = ISelectionMenuVMDelegate::Elements;

bool isViewport(const IPdfElement& element)
{
    return element.objectType() == PdfObjectType::Viewport;
}

// Returns the type of an annotation, or nothing for other elements.
std::optional<PdfAnnotationType> typeOf(const IPdfElement& element)
{
    const auto* const annotation = dynamic_cast<const IPdfAnnotation*>(&element);
    return annotation ? std::optional(annotation->type()) : std::nullopt;
}

// Returns the texts of all direct and indirect replies to a note. Most replies are not visible on the page.
QString repliesTo(const IPdfAnnotation& note)
{
    const auto all = note.page()->searchAnnotations({});
    std::vector<const IPdfAnnotation*> thread{&note};
    QStringList replies;
    for (std::size_t i = 0; i < thread.size(); ++i)
        for (const auto& other : all) {
            if (!other->isReplyTo(*thread[i]) || std::ranges::count(thread, other.get()))
                continue;
            thread.push_back(other.get());
            if (const auto* const reply = dynamic_cast<const IPdfMarkup*>(other.get()))
                replies << reply->author() + QStringLiteral(": ") + reply->contents();
        }
    return replies.join(u'\n');
}

// Shows the scale of a measuring region in the form, if the form supports its unit.
void showScale(ViewportFormViewModel& form, const IPdfViewport& viewport)
{
    const auto measure = viewport.measurement();
    if (!measure || measure->scaleX().empty())
        return;
    const IPdfNumberFormat& scale = *measure->scaleX().front();
    const auto unit = static_cast<int>(ViewportFormViewModel::toUnits().indexOf(scale.units().toLower()));
    if (unit < 0)
        return;
    constexpr double digits = 1e6;
    const double points =
        Length::convert(1, form.fromUnit(), LengthUnit::PostScriptPoints) / viewport.page()->resolution();
    form.setSelectedToUnit(unit);
    form.setToValue(std::round(points * scale.multiplier() * digits) / digits);
}

} // namespace

SelectionMenuVM::SelectionMenuVM(
    Presentation& presentation, ISelectionMenuVMDelegate& delegate, std::shared_ptr<EditAnnotsVM> editAnnotationsVM)
    : _presentation(presentation), _delegate(delegate)
{
    setEditAnnotationsVM(std::move(editAnnotationsVM));
}

// Available commands

void SelectionMenuVM::disableAllOptions()
{
    for (ICommand* const command : std::initializer_list<ICommand*>{&commandUnselectAll, &commandCopySelected,
             &commandDeleteSelected, &commandDuplicateSelected, &commandFlattenSelected, &commandCommentSelected,
             &commandEditTextOfSelected, &commandHighlightSelectedText, &commandUnderlineSelectedText,
             &commandStrikeoutSelectedText, &commandSquiggleSelectedText})
        command->setIsEnabled(false);
    for (const auto setOption : {&SelectionMenuVM::setShowEditOption, &SelectionMenuVM::setShowEditTextOption,
             &SelectionMenuVM::setShowCommentOption, &SelectionMenuVM::setShowDuplicateOption,
             &SelectionMenuVM::setShowFlattenOption, &SelectionMenuVM::setShowCopyOption,
             &SelectionMenuVM::setShowHighlightOption, &SelectionMenuVM::setShowUnderlineOption,
             &SelectionMenuVM::setShowStrikeoutOption, &SelectionMenuVM::setShowSquiggleOption,
             &SelectionMenuVM::setTextIsSelected, &SelectionMenuVM::setSelectionHasNote})
        (this->*setOption)(false);
    setSelectedElementCount(0);
    setIsEditing(false);
}

bool SelectionMenuVM::canCopy(const IPdfElement& element)
{
    const auto kind = typeOf(element);
    return kind ? canBeCopied(*kind) : isViewport(element);
}

void SelectionMenuVM::notifyElementSelectionChanged()
{
    disableAllOptions();
    const Elements elements = _delegate.getSelectedElements();
    if (elements.empty())
        return;
    const auto enable = [](ICommand& command, bool isEnabled) {
        command.setIsEnabled(isEnabled);
        return isEnabled;
    };
    const auto single = elements.size() == 1 ? elements.front() : nullptr;
    const auto type = single ? typeOf(*single) : std::nullopt;
    const bool canComment = type && canHaveComments(*type);
    bool canCopyAll = true;
    bool canFlattenAll = true;
    for (const auto& element : elements) {
        const auto kind = typeOf(*element);
        canCopyAll &= SelectionMenuVM::canCopy(*element);
        canFlattenAll &= kind && canBeFlattened(*kind);
    }
    setSelectedElementCount(static_cast<int>(elements.size()));
    setSelectionHasNote(canComment && !std::dynamic_pointer_cast<IPdfAnnotation>(single)->contents().isEmpty());
    commandUnselectAll.setIsEnabled(true);
    commandDeleteSelected.setIsEnabled(true);
    setShowCommentOption(enable(commandCommentSelected, canComment));
    setShowFlattenOption(enable(commandFlattenSelected, canFlattenAll));
    setShowCopyOption(enable(commandCopySelected, canCopyAll));
    setShowDuplicateOption(enable(commandDuplicateSelected, canCopyAll));
    setShowEditTextOption(
        enable(commandEditTextOfSelected, type == PdfAnnotationType::FreeText || (single && isViewport(*single))));
    setShowEditOption(EditAnnotsVM::areAllAnnotsEditable(elements));
}

void SelectionMenuVM::notifyTextSelectionChanged()
{
    disableAllOptions();
    if (_delegate.getSelectedText().empty())
        return;
    setTextIsSelected(true);
    for (ICommand* const command :
        std::initializer_list<ICommand*>{&commandUnselectAll, &commandCopySelected, &commandHighlightSelectedText,
            &commandUnderlineSelectedText, &commandStrikeoutSelectedText, &commandSquiggleSelectedText})
        command->setIsEnabled(true);
    setShowCopyOption(true);
    setShowHighlightOption(true);
    setShowUnderlineOption(true);
    setShowStrikeoutOption(true);
    setShowSquiggleOption(true);
}

void SelectionMenuVM::setIsEditing(bool isEditing)
{
    // Creates the edit panels only when the user opens them, because thousands of annotations may be selected.
    if (isEditing && !_isEditing)
        editAnnotationsVM()->notifyElementSelectionChanged();
    if (!setProperty(_isEditing, isEditing, {"isEditing"}))
        return;
    if (isEditing)
        editAnnotationsVM()->logEditingStarted();
    else
        editAnnotationsVM()->logEditingFinished();
}

// Running the commands

void SelectionMenuVM::run(ICommand& command, const char* failure, Task<> (SelectionMenuVM::*work)())
{
    setIsEditing(false);
    runAndRefresh(command, QString::fromLatin1(failure), work).forget();
}

Task<> SelectionMenuVM::runAndRefresh(ICommand& command, QString failure, Task<> (SelectionMenuVM::*work)())
{
    const auto self = sharedFrom(this);
    const std::function<Task<>()> call = [this, work] { return (this->*work)(); };
    co_await runCommand(_presentation.context, *this, command, failure, call);
    if (isDisposed())
        co_return; // the document was closed meanwhile
    refresh();
}

// Updates the menu after a command. If no text is selected, this disables all options, which hides the menu until the
// selection changes.
void SelectionMenuVM::refresh()
{
    notifyTextSelectionChanged();
}

void SelectionMenuVM::unselectAll()
{
    _delegate.clearElementSelection();
    _delegate.clearTextSelection();
    refresh();
}

void SelectionMenuVM::copy()
{
    setIsEditing(false);
    _delegate.copySelectedAnnots();
    refresh();
}

Task<> SelectionMenuVM::deleteSelected()
{
    return _delegate.deleteSelectedAnnots();
}

// Places the copies a little to the right of the originals and below them, as displayed.
Task<> SelectionMenuVM::duplicate()
{
    const Elements elements = _delegate.getSelectedElements();
    const auto editor = _delegate.contextDoc();
    co_await toPool();
    const double rotation = static_cast<double>(elements.front()->page()->rotation());
    const auto offset = Matrix2D::createTranslation(Point2D(10, -10).rotate(Angle::fromDegrees(rotation)));
    Elements copies;
    for (const auto& element : elements) {
        const auto copy = DataPageElementBase::createCopy(element, true);
        copy->transform(offset);
        copies.push_back(copy);
    }
    co_await toUi();
    Elements added = co_await editor->addElements(std::move(copies));
    _delegate.clearElementSelection();
    _delegate.selectElements(std::move(added));
}

Task<> SelectionMenuVM::flatten()
{
    const bool isConfirmed = co_await _presentation.context.notifications().confirm(
        QStringLiteral("Flatten Annotation"),
        QStringLiteral(
            "Are you sure you want to flatten the selected annotations? They become part of the page, "
            "and notes attached to them are deleted. This cannot be undone, and neither can your earlier changes."));
    if (!isConfirmed)
        co_return;
    std::vector<std::shared_ptr<IPdfAnnotation>> annotations;
    for (const auto& element : _delegate.getSelectedElements())
        if (auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(element))
            annotations.push_back(std::move(annotation));
    _delegate.clearElementSelection();
    co_await _delegate.contextDoc()->flattenAnnotations(std::move(annotations));
}

Task<> SelectionMenuVM::editWithDialog(
    std::shared_ptr<TextEntryViewModel> dialog, std::shared_ptr<IPdfMarkup> annotation)
{
    const auto draft = std::make_shared<TextDraft>(_delegate.contextDoc(), std::move(dialog), std::move(annotation));
    return draft->showDialog(_presentation.main.modal());
}

Task<> SelectionMenuVM::comment()
{
    const auto markup = std::dynamic_pointer_cast<IPdfMarkup>(_delegate.getSelectedElements().front());
    const bool hasNote = !markup->contents().isEmpty();
    TextEntryViewModel::Options options;
    options.title = !hasNote         ? QStringLiteral("Add Note")
        : markup->author().isEmpty() ? QStringLiteral("Note")
                                     : QStringLiteral("Note from %1").arg(markup->author());
    options.submitLabel = hasNote ? QStringLiteral("Update") : QStringLiteral("Save");
    options.deleteLabel = hasNote ? QStringLiteral("Delete Note") : QString();
    options.canDelete = hasNote;
    const auto dialog = makeShared<TextEntryViewModel>(options);
    dialog->setReplies(repliesTo(*markup));
    co_await editWithDialog(dialog, markup);
    if (!dialog->isDeleted())
        co_return;
    if (markup->type() == PdfAnnotationType::Note)
        co_await _delegate.deleteSelectedAnnots(); // a note consists only of its text
    else
        co_await _delegate.contextDoc()->updateAnnotationContents(markup, QString());
}

Task<> SelectionMenuVM::editText()
{
    const auto element = _delegate.getSelectedElements().front();
    if (const auto viewport = std::dynamic_pointer_cast<IPdfViewport>(element)) {
        co_await editViewport(viewport);
        co_return;
    }
    const auto text = std::dynamic_pointer_cast<IPdfFreeText>(element);
    TextEntryViewModel::Options options;
    options.title = QStringLiteral("Edit text");
    options.submitLabel = QStringLiteral("Update");
    const auto dialog = makeShared<TextEntryViewModel>(options);
    co_await editWithDialog(dialog, text);
}

// Asks for the name and the scale of a measuring region. Keeps the original scale if the user has not changed it.
Task<> SelectionMenuVM::editViewport(std::shared_ptr<IPdfViewport> viewport)
{
    const auto dialog = makeShared<ViewportFormViewModel>(_presentation.context.settings().isMetric.value());
    dialog->setTitle(QStringLiteral("Edit Viewport"));
    dialog->setViewportName(viewport->name());
    showScale(*dialog, *viewport);
    const auto scaleOf = [](const ViewportFormViewModel& form) {
        return std::tuple(
            form.fromValue(), form.selectedFromUnit(), form.toValue(), form.selectedToUnit(), form.selectedPrecision());
    };
    const auto before = scaleOf(*dialog);
    co_await _presentation.main.modal().enqueue(dialog);
    const auto record = DataViewport::createFrom(viewport);
    record->setName(dialog->viewportName());
    if (scaleOf(*dialog) != before)
        record->setMeasurement(dialog->createMeasure(viewport->page()->resolution()));
    const Elements elements{viewport};
    const std::vector<std::shared_ptr<DataPageElementBase>> records{record};
    co_await _delegate.contextDoc()->updateElements(elements, records);
}

template <class Record> Task<> SelectionMenuVM::addTextMarkup(ColorComponents color)
{
    std::vector<std::shared_ptr<DataMarkupBase>> records;
    for (const auto& selection : _delegate.getSelectedText()) {
        const auto record = std::make_shared<Record>();
        record->setPage(selection->page());
        record->setBounds(selection->bounds());
        record->setRegions(selection->regions());
        record->setColor(color);
        if (_presentation.context.settings().autoCommentTextReview.value())
            record->setContents(selection->toString());
        record->setStrokeThickness(1);
        records.push_back(record);
    }
    _delegate.clearTextSelection();
    co_await _delegate.contextDoc()->addAnnotations(std::move(records));
}

Task<> SelectionMenuVM::highlight()
{
    return addTextMarkup<DataTextHighlight>(ColorPalette::yellow);
}

Task<> SelectionMenuVM::underline()
{
    return addTextMarkup<DataTextUnderline>(ColorPalette::red);
}

Task<> SelectionMenuVM::strikeout()
{
    return addTextMarkup<DataTextStrikeout>(ColorPalette::red);
}

Task<> SelectionMenuVM::squiggle()
{
    return addTextMarkup<DataTextSquiggly>(ColorPalette::red);
}
