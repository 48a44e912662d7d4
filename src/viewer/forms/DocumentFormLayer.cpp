#include <viewer/forms/DocumentFormLayer.h>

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
    connect(&viewer, &DocumentViewer::displayScaleChanged, this, [this] {
        for (const auto& control : _controls)
            tellPixel(*control);
    });
}

void DocumentFormLayer::tellPixel(const Control& control) const
{
    control.item->setProperty("pixel", 1 / _viewer.displayScale());
}

// The controls go with the viewer; what was typed into them is still written.
DocumentFormLayer::~DocumentFormLayer()
{
    for (const auto& control : _controls)
        control->field->leave();
}

void DocumentFormLayer::open(const std::shared_ptr<DocumentViewerPage>& page)
{
    if (page == _page)
        return;
    hide();
    _page = page;
    _widgets = page->content()->widgets();
    _next = 0;
    _drawn = page->content()->completed.subscribe([this] {
        for (const auto& control : _controls)
            findSignature(*control);
    });
    QMetaObject::invokeMethod(this, &DocumentFormLayer::createNext, Qt::QueuedConnection);
}

bool DocumentFormLayer::show(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget)
{
    open(page);
    if (!focus(widget, Qt::MouseFocusReason))
        return false;
    controlOf(*widget)->field->press(); // nobody taps twice for one tick or one list
    return true;
}

bool DocumentFormLayer::enter(const std::shared_ptr<DocumentViewerPage>& page)
{
    open(page);
    return std::ranges::any_of(_widgets, [&](const auto& widget) { return focus(widget, Qt::TabFocusReason); });
}

bool DocumentFormLayer::focus(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason)
{
    auto control = controlOf(*widget);
    if (!control)
        control = create(widget);
    const bool isByKeys = reason != Qt::MouseFocusReason; // these pass by what nobody can change
    if (!control || (isByKeys && control->field->isReadonly))
        return false;
    control->item->forceActiveFocus(reason);
    return true;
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
        control->field->movedOn.subscribe([this, widget = widget.get()](int way) { focusBeside(*widget, way); }));
    control->events.push_back(control->field->signing.subscribe([this, bounds = widget->bounds()] { sign(bounds); }));
    control->events.push_back(
        control->field->failed.subscribe([this](const QString& message) { _viewer.tellFailure(message); }));
    _page->placeTurned(*control->item, widget->bounds(), widget->rotation());
    findSignature(*control);
    tellPixel(*control);
    _controls.push_back(control);
    return control;
}

// One after the other: a long form does not keep the first field waiting.
void DocumentFormLayer::createNext()
{
    while (_next < _widgets.size() && controlOf(*_widgets[_next]))
        ++_next;
    if (_next >= _widgets.size()) // the form may have been left meanwhile
        return;
    runGuarded([&] { create(_widgets[_next]); });
    ++_next;
    QMetaObject::invokeMethod(this, &DocumentFormLayer::createNext, Qt::QueuedConnection);
}

// From the last field to the first, and back.
void DocumentFormLayer::focusBeside(const IPdfWidget& widget, int way)
{
    const auto count = static_cast<int>(_widgets.size());
    const auto isSame = [&](const auto& other) { return other.get() == &widget; };
    const auto place = static_cast<int>(std::ranges::find_if(_widgets, isSame) - _widgets.begin());
    for (int step = 1; step < count; ++step) {
        const auto& next = _widgets[static_cast<std::size_t>((place + way * step + count * step) % count)];
        if (focus(next, way > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason))
            return;
    }
}

// On the page, as with the tool for signatures: there it can be moved and printed.
void DocumentFormLayer::sign(const Rectangle2D& bounds)
{
    if (_page && _viewer.modal() && _viewer.context())
        SignatureTool::sign(*_viewer.context(), *_viewer.modal(), {_viewer.document(), _page, bounds, nullptr})
            .forget();
}

void DocumentFormLayer::findSignature(const Control& control)
{
    if (control.field->kind != DocumentFormField::Signature)
        return;
    const Rectangle2D box = control.field->widget()->bounds();
    const auto isOnField = [&](const auto& drawn) {
        return isMarkup(drawn->type()) && box.contains(drawn->bounds().center());
    };
    const auto nearby = control.page->content()->findInside(box.pad(box.width())); // few sign within the box
    control.field->setIsSigned(std::ranges::any_of(nearby, isOnField));
}

void DocumentFormLayer::hide()
{
    _drawn.reset();
    _page.reset();
    _widgets.clear();
    for (auto& control : std::exchange(_controls, {}))
        close(this, std::move(control)).forget();
}

// What cannot be written stays on the page, to be tried again.
Task<> DocumentFormLayer::close(QPointer<DocumentFormLayer> self, std::shared_ptr<Control> control)
{
    const bool isWritten = co_await DocumentFormField::withoutFailure(control->field->commit());
    if (!isWritten && self)
        self->_controls.push_back(std::move(control));
}

Task<> DocumentFormLayer::finish()
{
    std::vector<Task<>> commits;
    for (const auto& control : _controls)
        commits.push_back(control->field->commit());
    return all(std::move(commits));
}
