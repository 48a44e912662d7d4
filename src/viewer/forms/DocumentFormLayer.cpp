#include <viewer/forms/DocumentFormLayer.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <document/DocumentExtensions.h>
#include <framework/Logger.h>
#include <limits>
#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <QQuickTextDocument>
#include <QQuickWindow>
#include <QTextDocument>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/SignatureTool.h>
#include <viewer/ViewerItems.h>

namespace {

// Clears the undo history of a text control. Keeps the text and the selection.
void clearHistory(QQuickItem& text)
{
    if (const auto* const document = text.property("textDocument").value<QQuickTextDocument*>())
        return document->textDocument()->clearUndoRedoStacks();
    // Qt has no function for this in single-line controls, but clears their history when the maximum length changes.
    const int caret = text.property("cursorPosition").toInt();
    const int start = text.property("selectionStart").toInt();
    const int anchor = start == caret ? text.property("selectionEnd").toInt() : start;
    const QVariant maximumLength = text.property("maximumLength");
    text.setProperty("maximumLength", std::numeric_limits<int>::max() - 1);
    text.setProperty("maximumLength", maximumLength);
    QMetaObject::invokeMethod(&text, "select", Q_ARG(int, anchor), Q_ARG(int, caret));
}

} // namespace

DocumentFormLayer::Control::~Control()
{
    if (item)
        page->unplace(*item);
}

DocumentFormLayer::DocumentFormLayer(DocumentViewer& viewer) : _viewer(viewer)
{
    const auto updateAll = [this] {
        for (const auto& control : _controls)
            updateViewProperties(*control);
    };
    connect(&viewer, &DocumentViewer::displayScaleChanged, this, updateAll);
    connect(&viewer, &DocumentViewer::isNightModeChanged, this, updateAll);
    connect(&viewer, &QQuickItem::heightChanged, this, &DocumentFormLayer::keepFocusedFieldVisible);
}

void DocumentFormLayer::keepFocusedFieldVisible()
{
    for (const auto& control : _controls)
        if (control->item->hasActiveFocus())
            _viewer.keepRegionVisible(
                static_cast<quint32>(control->page->pageNumber()), control->field->widget()->bounds());
}

// Limits the undo history of a text control to the edits since it got the focus. The document undoes earlier edits, in
// the right order with those of other fields.
void DocumentFormLayer::onFocusChanged()
{
    auto* const focused = _viewer.window() ? _viewer.window()->activeFocusItem() : nullptr;
    // While another window is active, no item has the focus. Afterwards, the user continues in the same field.
    if (!focused || focused == std::exchange(_lastFocused, focused))
        return;
    const auto hasFocus = [](const auto& control) { return control->item->hasActiveFocus(); };
    if (!std::ranges::any_of(_controls, hasFocus) || !focused->property("canUndo").isValid())
        return;
    clearHistory(*focused);
    focused->installEventFilter(this);
}

// Text controls consume the keys for undo and redo even if their history is empty. This filter then leaves the keys to
// the shortcuts for the document.
bool DocumentFormLayer::eventFilter(QObject* text, QEvent* event)
{
    if (event->type() != QEvent::ShortcutOverride || text->property("canUndo").toBool()
        || text->property("canRedo").toBool())
        return false;
    auto& press = static_cast<QKeyEvent&>(*event);
    const bool isStep = press.matches(QKeySequence::Undo) || press.matches(QKeySequence::Redo);
    if (isStep)
        press.ignore();
    return isStep;
}

void DocumentFormLayer::updateViewProperties(const Control& control) const
{
    control.item->setProperty("pixel", 1 / _viewer.layoutScale());
    control.item->setProperty("isNight", _viewer.isNightMode());
}

// Pending input is still written to the document, although the controls are destroyed.
DocumentFormLayer::~DocumentFormLayer()
{
    _listing.request_stop();
    for (const auto& control : _controls)
        control->field->commitAndLeave().forget();
}

void DocumentFormLayer::open(const std::shared_ptr<DocumentViewerPage>& page)
{
    if (page == _page)
        return;
    close();
    _page = page;
    if (const auto* const window = _viewer.window())
        connect(window, &QQuickWindow::activeFocusItemChanged, this, &DocumentFormLayer::onFocusChanged,
            Qt::UniqueConnection);
    _contentEvents = page->content()->completed.subscribe([this] {
        Controls flattened;
        for (const auto& control : _controls)
            if (control->field->isGone())
                flattened.push_back(control);
            else
                findSignature(*control);
        removeControls(flattened);
        createNext();
    });
    if (!_form)
        listForm();
    QMetaObject::invokeMethod(this, &DocumentFormLayer::createNext, Qt::QueuedConnection);
}

void DocumentFormLayer::listForm()
{
    _listing.request_stop();
    _listing = {};
    _form = listFields(_viewer.document()->getPages(), _listing.get_token());
}

bool DocumentFormLayer::show(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget)
{
    open(page);
    if (!focus(widget, Qt::MouseFocusReason))
        return false;
    const auto field = controlOf(*widget)->field;
    field->press(); // so that a single tap toggles a check box or opens a combo box
    _tapped = field;
    return true;
}

void DocumentFormLayer::retractTap()
{
    const auto field = std::exchange(_tapped, {}).lock();
    if (!field)
        return;
    field->retractPress().forget();
    if (field->kind != DocumentFormField::Signature || !_viewer.modal())
        return;
    // An open dialog would receive the first stroke of the pen.
    const auto dialog = std::dynamic_pointer_cast<SignatureSelectionViewModel>(_viewer.modal()->current().value());
    if (dialog)
        dialog->commandCancel.execute();
}

bool DocumentFormLayer::isNextField(const std::shared_ptr<DocumentViewerPage>& page, const Circle2D& region) const
{
    const auto last = _tapped.lock();
    const auto& fields = page->content()->fields();
    const auto distanceTo = [&](const auto& widget) { return region.center.distanceTo(widget->bounds()); };
    const auto nearest = std::ranges::min_element(fields, {}, distanceTo);
    if (!last || nearest == fields.end() || (*nearest)->isReadonly())
        return false;
    if (*nearest != last->widget())
        return distanceTo(*nearest) <= region.radius;
    const bool isToggle = last->kind == DocumentFormField::CheckBox || last->kind == DocumentFormField::RadioButton;
    return isToggle && distanceTo(*nearest) == 0; // a double tap next to a check box does not change it
}

bool DocumentFormLayer::enter(const std::shared_ptr<DocumentViewerPage>& page)
{
    return std::ranges::any_of(
        page->content()->fields(), [&](const auto& widget) { return focusByKeyboard(widget, Qt::TabFocusReason); });
}

bool DocumentFormLayer::focus(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason)
{
    auto control = controlOf(*widget);
    if (!control)
        control = create(widget);
    if (!control)
        return false;
    control->item->forceActiveFocus(reason);
    return true;
}

// Moves the keyboard focus to a field. Returns false for read-only fields and for fields that no longer exist.
bool DocumentFormLayer::focusByKeyboard(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason)
{
    const auto page = _viewer.getPage(static_cast<int>(widget->page()->pageNumber()));
    const bool exists = widget->objectState() == PdfObjectState::Attached && page && page->page() == widget->page();
    if (!exists || widget->isReadonly())
        return false;
    open(page);
    // Called before `focus`, because a control can only receive the focus if its page is near the view.
    _viewer.showRegion(widget->page()->pageNumber(), widget->bounds());
    return focus(widget, reason);
}

std::shared_ptr<DocumentFormLayer::Control> DocumentFormLayer::controlOf(const IPdfWidget& widget) const
{
    const auto found =
        std::ranges::find_if(_controls, [&](const auto& control) { return control->field->widget().get() == &widget; });
    return found == _controls.end() ? nullptr : *found;
}

std::shared_ptr<DocumentFormLayer::Control> DocumentFormLayer::create(const std::shared_ptr<IPdfWidget>& widget)
{
    if (const auto closing = reopen(*widget))
        return closing;
    auto control = std::make_shared<Control>();
    control->page = _page;
    control->field = DocumentFormField::create(_viewer.document(), widget);
    if (!control->field)
        return nullptr;
    control->item = createItem(_viewer, "forms/FormField.qml", {{"field", QVariant::fromValue(control->field.get())}});
    if (!control->item)
        return nullptr;
    control->events.push_back(
        control->field->movedOn.subscribe([this, widget](int direction) { moveOn(this, widget, direction).forget(); }));
    control->events.push_back(control->field->left.subscribe([weak = std::weak_ptr(control)] {
        if (const auto left = weak.lock())
            uncoverPage(left).forget();
    }));
    control->events.push_back(control->field->signing.subscribe([this, bounds = widget->bounds()] { sign(bounds); }));
    control->events.push_back(control->field->failed.subscribe([self = QPointer(this)](const QString& message) {
        if (self) // the field may outlive the viewer while it is writing
            self->_viewer.notifyFailure(message);
    }));
    _page->placeRotated(*control->item, widget->bounds(), widget->rotation());
    findSignature(*control);
    updateViewProperties(*control);
    _controls.push_back(control);
    return control;
}

// Returns the previous control of a field if its text is still being written. A new one would not contain that text.
std::shared_ptr<DocumentFormLayer::Control> DocumentFormLayer::reopen(const IPdfWidget& widget)
{
    for (const auto& weak : _closingControls) {
        const auto control = weak.lock();
        if (!control || control->page != _page || control->field->widget().get() != &widget)
            continue;
        control->item->setEnabled(true);
        findSignature(*control);
        updateViewProperties(*control);
        _controls.push_back(control);
        return control;
    }
    return nullptr;
}

// Creates one control per iteration of the event loop, so that a long form does not delay the first field.
void DocumentFormLayer::createNext()
{
    if (!_page) // the form was closed after this call was queued
        return;
    const auto& fields = _page->content()->fields();
    const auto next = std::ranges::find_if(fields, [this](const auto& widget) { return !controlOf(*widget); });
    if (next == fields.end())
        return;
    bool isCreated = false;
    runGuarded([&] { isCreated = create(*next) != nullptr; });
    if (isCreated)
        QMetaObject::invokeMethod(this, &DocumentFormLayer::createNext, Qt::QueuedConnection);
}

// Moves the focus to the next or previous field that can be filled in. Tries the fields of this page first, because the
// list for the whole document may not be complete yet.
Task<> DocumentFormLayer::moveOn(QPointer<DocumentFormLayer> self, std::shared_ptr<IPdfWidget> from, int direction)
{
    // `_page` is null if the form was closed. The user can still press Tab then, in a control that has stayed on the
    // page because its text could not be written.
    if (self->_page && self->focusNeighbor(self->_page->content()->fields(), from, direction, /*wrapsAround=*/false))
        co_return;
    if (!self->_form)
        self->listForm();
    const Task<Fields> form = *self->_form;
    const Fields fields = co_await form;
    if (self)
        self->focusNeighbor(fields, from, direction, /*wrapsAround=*/true);
}

Task<DocumentFormLayer::Fields> DocumentFormLayer::listFields(
    std::vector<std::shared_ptr<IPdfPage>> pages, std::stop_token token)
{
    co_await toPool();
    Fields all;
    for (const auto& page : pages) {
        throwIfCancellationRequested(token);
        std::ranges::copy(page->formFields(), std::back_inserter(all));
    }
    co_await toUi();
    throwIfCancellationRequested(token);
    co_return all;
}

// Focuses the next or previous field that can be filled in. Returns false if there is none.
bool DocumentFormLayer::focusNeighbor(
    const Fields& fields, const std::shared_ptr<IPdfWidget>& from, int direction, bool wrapsAround)
{
    const auto count = static_cast<int>(fields.size());
    const auto index = static_cast<int>(std::ranges::find(fields, from) - fields.begin());
    for (int step = 1; step < count; ++step) {
        const int next = index + direction * step;
        if (!wrapsAround && (next < 0 || next >= count))
            return false;
        if (focusByKeyboard(fields[static_cast<std::size_t>((next + count) % count)],
                direction > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason))
            return true;
    }
    return false;
}

// Adds a signature to the page like the signature tool, so that it can be moved and printed. If the field already has
// one, selects it, because a tap on the field rarely hits the thin strokes of the signature itself.
void DocumentFormLayer::sign(const Rectangle2D& bounds)
{
    if (!_page || !_viewer.modal() || !_viewer.context())
        return;
    auto drawn = annotationsOn(*_page, bounds);
    // Notes and marked text are no signature. They may even ask the user to sign here.
    std::erase_if(drawn, [](const auto& annotation) {
        return isTextReview(annotation->type()) || annotation->type() == PdfAnnotationType::Note;
    });
    if (drawn.empty())
        return SignatureTool::sign(*_viewer.context(), *_viewer.modal(), {_viewer.document(), _page, bounds, nullptr})
            .forget();
    if (!_viewer.selectedAnnotations() || !_viewer.context()->settings().selectAnnotationWithAnyTool.value())
        return;
    _viewer.endEditing(); // otherwise the field would consume the Delete key, and cover the selection
    _viewer.selectNone();
    _viewer.selectedAnnotations()->addRange({drawn.begin(), drawn.end()});
}

std::vector<std::shared_ptr<IPdfAnnotation>> DocumentFormLayer::annotationsOn(
    DocumentViewerPage& page, const Rectangle2D& field)
{
    auto found = page.content()->findInside(field.pad(field.width())); // signatures often extend beyond the field
    std::erase_if(found, [&](const auto& annotation) {
        return !isMarkup(annotation->type()) || !field.contains(annotation->bounds().center());
    });
    return found;
}

void DocumentFormLayer::findSignature(const Control& control)
{
    if (control.field->kind == DocumentFormField::Signature)
        control.field->setIsSigned(
            control.field->isReadonly || !annotationsOn(*control.page, control.field->widget()->bounds()).empty());
}

void DocumentFormLayer::hide()
{
    close();
    _listing.request_stop();
    _form.reset();
}

// Closes the form if its page was removed or replaced. Otherwise, the controls would cover a different page.
void DocumentFormLayer::followPages()
{
    const auto isOnShownPage = [this](const auto& control) { return isShown(control->page); };
    if ((_page && !isShown(_page)) || !std::ranges::all_of(_controls, isOnShownPage))
        hide();
    else if (_form)
        listForm();
}

bool DocumentFormLayer::isShown(const std::shared_ptr<DocumentViewerPage>& page) const
{
    return _viewer.getPage(page->pageNumber()) == page;
}

void DocumentFormLayer::close()
{
    _contentEvents.reset();
    _page.reset();
    removeControls(Controls(_controls));
}

// Moves the focus of a removed control to the viewer. While a panel or dialog is active, that takes effect when the
// user returns to the document.
void DocumentFormLayer::removeControls(const Controls& controls)
{
    std::erase_if(_closingControls, [](const auto& control) { return control.expired(); });
    for (const auto& control : controls) {
        if (control->item->hasFocus())
            _viewer.setFocus(true);
        std::erase(_controls, control);
        _closingControls.push_back(control);
        removeWhenWritten(this, control).forget();
    }
}

// Writes the input to the document, and waits until the page shows it. Returns false if it could not be written.
Task<bool> DocumentFormLayer::writeAndRender(std::shared_ptr<Control> control)
{
    const bool isWritten = co_await control->field->commitAndLeave();
    try {
        co_await control->page->drawn(control->field->widget()->bounds());
    } catch (const std::exception&) { // the page is no longer near the view
    }
    co_return isWritten;
}

// Hides the control's own text once the page shows it.
Task<> DocumentFormLayer::uncoverPage(std::shared_ptr<Control> control)
{
    const bool isWritten = co_await writeAndRender(control);
    if (isWritten && !control->item->hasActiveFocus())
        control->field->setIsOpen(false);
}

// Removes a control once its input has been written. If writing fails, the control stays as long as the page is shown,
// so that the user can try again.
Task<> DocumentFormLayer::removeWhenWritten(QPointer<DocumentFormLayer> self, std::shared_ptr<Control> control)
{
    control->item->setEnabled(false); // lets a pen write on the page below the control
    const Task<bool> writing = writeAndRender(control);
    // Continues in a later iteration of the event loop, because the control may still be handling the key press that
    // has moved the focus. It must not be destroyed before.
    co_await toPool();
    co_await toUi();
    const bool isWritten = co_await writing;
    const bool isReopened = self && self->controlOf(*control->field->widget());
    if (isWritten || isReopened || !self || !self->isShown(control->page))
        co_return;
    control->item->setEnabled(true);
    self->_controls.push_back(std::move(control));
}

Task<> DocumentFormLayer::finish()
{
    std::vector<Task<>> commits;
    for (const auto& control : _controls)
        commits.push_back(control->field->commit());
    for (const auto& weak : _closingControls)
        if (const auto control = weak.lock())
            commits.push_back(control->field->commit());
    return all(std::move(commits));
}
