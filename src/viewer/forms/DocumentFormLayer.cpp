#include <viewer/forms/DocumentFormLayer.h>

#include <context/IAppContext.h>
#include <context/settings/ISettings.h>
#include <document/DocumentExtensions.h>
#include <framework/Logger.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/SignatureTool.h>
#include <viewer/ViewerItems.h>

DocumentFormLayer::Control::~Control()
{
    if (item)
        page->unplace(*item);
}

DocumentFormLayer::DocumentFormLayer(DocumentViewer& viewer) : _viewer(viewer)
{
    const auto tellAll = [this] {
        for (const auto& control : _controls)
            tellView(*control);
    };
    connect(&viewer, &DocumentViewer::displayScaleChanged, this, tellAll);
    connect(&viewer, &DocumentViewer::isNightModeChanged, this, tellAll);
    connect(&viewer, &QQuickItem::heightChanged, this, &DocumentFormLayer::keepInSight);
}

void DocumentFormLayer::keepInSight()
{
    for (const auto& control : _controls)
        if (control->item->hasActiveFocus())
            _viewer.keepInSight(static_cast<quint32>(control->page->pageNumber()), control->field->widget()->bounds());
}

void DocumentFormLayer::tellView(const Control& control) const
{
    control.item->setProperty("pixel", 1 / _viewer.layoutScale());
    control.item->setProperty("isNight", _viewer.isNightMode());
}

// The controls go with the viewer; what was typed into them is still written.
DocumentFormLayer::~DocumentFormLayer()
{
    _listing.request_stop();
    for (const auto& control : _controls)
        control->field->end().forget();
}

void DocumentFormLayer::open(const std::shared_ptr<DocumentViewerPage>& page)
{
    if (page == _page)
        return;
    close();
    _page = page;
    _drawn = page->content()->completed.subscribe([this] {
        Controls flattened;
        for (const auto& control : _controls)
            if (control->field->isGone())
                flattened.push_back(control);
            else
                findSignature(*control);
        letGo(flattened);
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
    field->press(); // nobody taps twice for one tick or one list
    _tapped = field;
    return true;
}

void DocumentFormLayer::retractTap()
{
    if (const auto field = std::exchange(_tapped, {}).lock())
        field->retractPress().forget();
}

bool DocumentFormLayer::enter(const std::shared_ptr<DocumentViewerPage>& page)
{
    return std::ranges::any_of(
        page->content()->fields(), [&](const auto& widget) { return reach(widget, Qt::TabFocusReason); });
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

// By keys, which pass by what nobody can change.
bool DocumentFormLayer::reach(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason)
{
    const auto page = _viewer.getPage(static_cast<int>(widget->page()->pageNumber()));
    const bool isThere = widget->objectState() == PdfObjectState::Attached && page && page->page() == widget->page();
    if (!isThere || widget->isReadonly())
        return false;
    open(page);
    _viewer.showRegion(widget->page()->pageNumber(), widget->bounds()); // before: a control needs a page near the view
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
    auto control = std::make_shared<Control>();
    control->page = _page;
    control->field = DocumentFormField::create(_viewer.document(), widget);
    if (!control->field)
        return nullptr;
    control->item = createItem(_viewer, "forms/FormField.qml", {{"field", QVariant::fromValue(control->field.get())}});
    if (!control->item)
        return nullptr;
    control->events.push_back(
        control->field->movedOn.subscribe([this, widget](int way) { moveOn(this, widget, way).forget(); }));
    control->events.push_back(control->field->left.subscribe([weak = std::weak_ptr(control)] {
        if (const auto left = weak.lock())
            leave(left).forget();
    }));
    control->events.push_back(control->field->signing.subscribe([this, bounds = widget->bounds()] { sign(bounds); }));
    control->events.push_back(control->field->failed.subscribe([self = QPointer(this)](const QString& message) {
        if (self) // what is typed is still written when the viewer has gone
            self->_viewer.tellFailure(message);
    }));
    _page->placeTurned(*control->item, widget->bounds(), widget->rotation());
    findSignature(*control);
    tellView(*control);
    _controls.push_back(control);
    return control;
}

// One after the other: a long form does not keep the first field waiting.
void DocumentFormLayer::createNext()
{
    if (!_page) // the form may have been left meanwhile
        return;
    const auto& fields = _page->content()->fields();
    const auto next = std::ranges::find_if(fields, [this](const auto& widget) { return !controlOf(*widget); });
    if (next == fields.end())
        return;
    bool isMade = false;
    runGuarded([&] { isMade = create(*next) != nullptr; });
    if (isMade)
        QMetaObject::invokeMethod(this, &DocumentFormLayer::createNext, Qt::QueuedConnection);
}

// The fields of the page are known before those of the whole document.
Task<> DocumentFormLayer::moveOn(QPointer<DocumentFormLayer> self, std::shared_ptr<IPdfWidget> from, int way)
{
    // The form may be closed: a field whose text could not be written stays on the page.
    if (self->_page && self->reachBeside(self->_page->content()->fields(), from, way, /*isRound=*/false))
        co_return;
    if (!self->_form)
        self->listForm();
    const Task<Fields> form = *self->_form;
    const Fields fields = co_await form;
    if (self)
        self->reachBeside(fields, from, way, /*isRound=*/true);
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

// From the last field to the first, and back.
bool DocumentFormLayer::reachBeside(
    const Fields& fields, const std::shared_ptr<IPdfWidget>& from, int way, bool isRound)
{
    const auto count = static_cast<int>(fields.size());
    const auto place = static_cast<int>(std::ranges::find(fields, from) - fields.begin());
    for (int step = 1; step < count; ++step) {
        const int next = place + way * step;
        if (!isRound && (next < 0 || next >= count))
            return false;
        if (reach(fields[static_cast<std::size_t>((next + count) % count)],
                way > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason))
            return true;
    }
    return false;
}

// A new signature goes onto the page, as with the tool for signatures, so that it can be moved and printed. An existing
// one is selected, because its strokes cover only a small part of the field.
void DocumentFormLayer::sign(const Rectangle2D& bounds)
{
    if (!_page || !_viewer.modal() || !_viewer.context())
        return;
    auto drawn = drawnOn(*_page, bounds);
    if (drawn.empty())
        return SignatureTool::sign(*_viewer.context(), *_viewer.modal(), {_viewer.document(), _page, bounds, nullptr})
            .forget();
    std::erase_if(drawn, [](const auto& annotation) { return isTextReview(annotation->type()); });
    if (!_viewer.selectedAnnotations() || !_viewer.context()->settings().selectAnnotationWithAnyTool.value())
        return;
    _viewer.clearPages(); // otherwise the field would keep Delete, and cover the selection
    _viewer.selectNone();
    _viewer.selectedAnnotations()->addRange({drawn.begin(), drawn.end()});
}

std::vector<std::shared_ptr<IPdfAnnotation>> DocumentFormLayer::drawnOn(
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
            control.field->isReadonly || !drawnOn(*control.page, control.field->widget()->bounds()).empty());
}

void DocumentFormLayer::hide()
{
    close();
    _listing.request_stop();
    _form.reset();
}

// What lay over a page that is shown no more, or looks different now, would lie over another one.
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
    _drawn.reset();
    _page.reset();
    letGo(Controls(_controls));
}

// The keys of whoever was in one of them go to the viewer, also when he comes back from a panel or dialog.
void DocumentFormLayer::letGo(const Controls& controls)
{
    for (const auto& control : controls) {
        if (control->item->hasFocus())
            _viewer.setFocus(true);
        std::erase(_controls, control);
        drop(this, control).forget();
    }
}

// What was typed is in the document, and to be seen on the page. False when it could not be written.
Task<bool> DocumentFormLayer::settle(std::shared_ptr<Control> control)
{
    const bool isWritten = co_await control->field->end();
    try {
        co_await control->page->drawn(control->field->widget()->bounds());
    } catch (const std::exception&) { // the page has left the view
    }
    co_return isWritten;
}

// The control shows the field until the page does.
Task<> DocumentFormLayer::leave(std::shared_ptr<Control> control)
{
    const bool isWritten = co_await settle(control);
    if (isWritten && !control->item->hasActiveFocus())
        control->field->setIsOpen(false);
}

// What cannot be written stays on the page, to be tried again, as long as that is shown.
Task<> DocumentFormLayer::drop(QPointer<DocumentFormLayer> self, std::shared_ptr<Control> control)
{
    control->item->setEnabled(false); // a pen writes there already
    const Task<bool> settling = settle(control);
    co_await toPool(); // it may be in the middle of the key that leads out of it
    co_await toUi();
    const bool isWritten = co_await settling;
    if (isWritten || !self || !self->isShown(control->page))
        co_return;
    control->item->setEnabled(true);
    self->_controls.push_back(std::move(control));
}

Task<> DocumentFormLayer::finish()
{
    std::vector<Task<>> commits;
    for (const auto& control : _controls)
        commits.push_back(control->field->commit());
    return all(std::move(commits));
}
