#include <viewer/forms/DocumentFormLayer.h>

#include <framework/Logger.h>
#include <presentation/dialogs/SignatureSelectionViewModel.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/ViewerItems.h>

DocumentFormLayer::Control::~Control()
{
    if (item)
        page->unplace(*item);
}

// The controls go with the viewer; what was typed into them is still written.
DocumentFormLayer::~DocumentFormLayer()
{
    for (const auto& control : _controls)
        control->field->leave();
}

bool DocumentFormLayer::show(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget)
{
    if (page != _page) {
        hide();
        _page = page;
        _widgets = page->content()->widgets();
        _next = 0;
        QMetaObject::invokeMethod(this, &DocumentFormLayer::createNext, Qt::QueuedConnection);
    }
    auto control = controlOf(*widget);
    if (!control)
        control = create(widget);
    if (!control)
        return false;
    control->item->forceActiveFocus(Qt::MouseFocusReason);
    control->field->press(); // nobody taps twice for one tick or one list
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
    control->events.push_back(control->field->signing.subscribe(
        [this, field = control->field.get()] { sign(_viewer, sharedFrom(field)).forget(); }));
    control->events.push_back(
        control->field->failed.subscribe([this](const QString& message) { _viewer.tellFailure(message); }));
    _page->placeTurned(*control->item, widget->bounds(), widget->rotation());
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
        auto control = controlOf(*next);
        if (!control)
            control = create(next);
        if (!control)
            continue;
        control->item->forceActiveFocus(way > 0 ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return;
    }
}

Task<> DocumentFormLayer::sign(DocumentViewer& viewer, std::shared_ptr<DocumentFormField> field)
{
    if (!viewer.modal() || !viewer.context())
        co_return;
    if (const auto signature = co_await SignatureSelectionViewModel::pick(*viewer.context(), *viewer.modal()))
        field->setSignature(signature->path);
}

void DocumentFormLayer::hide()
{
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
