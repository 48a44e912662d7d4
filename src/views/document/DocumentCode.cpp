#include <views/document/DocumentCode.h>

#include <context/tools/ITools.h>
#include <viewer/tools/ToolHandlerConverter.h>

#include <QQuickWindow>

using namespace std::chrono_literals;

namespace {

// Properties that the viewer gets from the view model of the document, in the order in which they are applied when the
// viewer switches to another document.
struct SyncedProperty {
    const char* property;
    void (*apply)(DocumentViewer& viewer, const DocVM& document);
};
constexpr SyncedProperty syncedProperties[] = {
    {"docLayoutMode", [](auto& viewer, const auto& document) { viewer.setDocLayoutMode(document.docLayoutMode()); }},
    {"pageFitMode", [](auto& viewer, const auto& document) { viewer.setFitMode(document.pageFitMode()); }},
    {"isFitted", [](auto& viewer, const auto& document) { viewer.setIsFitted(document.isFitted()); }},
    {"scale", [](auto& viewer, const auto& document) { viewer.setDisplayScale(document.scale()); }},
    {"scrollOffset", [](auto& viewer, const auto& document) { viewer.setScrollOffset(document.scrollOffset()); }},
    {"currentPage", [](auto& viewer, const auto& document) { viewer.setCurrentPage(document.currentPage()); }},
    {"isNightMode", [](auto& viewer, const auto& document) { viewer.setIsNightMode(document.isNightMode()); }},
    {"includeAnnotations",
        [](auto& viewer, const auto& document) { viewer.setIncludeAnnotations(document.includeAnnotations()); }},
    {"selectedOverlayMode",
        [](auto& viewer, const auto& document) { viewer.setOverlayMode(document.selectedOverlayMode()); }},
};

// Properties that scroll or zoom the viewer when they are set. They are applied only when they change, and not when the
// viewer switches to another document.
constexpr SyncedProperty triggers[] = {
    {"triggerZoomToFitMode",
        [](auto& viewer, const auto& document) { viewer.setTriggerZoomToFitMode(document.triggerZoomToFitMode()); }},
    {"triggerPageNavigation",
        [](auto& viewer, const auto& document) { viewer.setTriggerPageNavigation(document.triggerPageNavigation()); }},
};

struct Key {
    int key;
    Qt::KeyboardModifiers modifiers;
    DelegateCommand<> DocVM::* command;
};
constexpr Key keys[] = {
    {Qt::Key_Space, Qt::ShiftModifier, &DocVM::commandPreviousPage},
    {Qt::Key_Space, Qt::NoModifier, &DocVM::commandNextPage},
    {Qt::Key_Home, Qt::ControlModifier, &DocVM::commandPageHome},
    {Qt::Key_End, Qt::ControlModifier, &DocVM::commandPageEnd},
    {Qt::Key_0, Qt::ControlModifier, &DocVM::commandZoomReset},
    {Qt::Key_Plus, Qt::NoModifier, &DocVM::commandZoomIn},
    {Qt::Key_Plus, Qt::ControlModifier, &DocVM::commandZoomIn},
    {Qt::Key_Equal, Qt::NoModifier, &DocVM::commandZoomIn},
    {Qt::Key_Equal, Qt::ControlModifier, &DocVM::commandZoomIn},
    {Qt::Key_Minus, Qt::NoModifier, &DocVM::commandZoomOut},
    {Qt::Key_Minus, Qt::ControlModifier, &DocVM::commandZoomOut},
    {Qt::Key_A, Qt::ControlModifier, &DocVM::commandSelectText},
    {Qt::Key_V, Qt::ControlModifier, &DocVM::commandPasteCopiedElements},
};

// Whether the item must keep the focus, because the user may be choosing a value, or navigating with Tab. Other items
// can request this with a property `keepFocused`.
bool needsFocus(const QQuickItem& item)
{
    constexpr std::array types{"QQuickComboBox", "QQuickCheckBox", "QQuickRadioButton", "QQuickSlider"};
    return item.flags() & QQuickItem::ItemAcceptsInputMethod || item.property("keepFocused").toBool()
        || item.property("visualFocus").toBool()
        || std::ranges::any_of(types, [&](const char* type) { return item.inherits(type); });
}

} // namespace

DocumentCode::DocumentCode()
{
    _focusPause.setSingleShot(true);
    _focusPause.setInterval(2s);
    connect(&_focusPause, &QTimer::timeout, this, &DocumentCode::restoreFocus);
}

void DocumentCode::setViewer(DocumentViewer* viewer)
{
    if (_viewer == viewer)
        return;
    _viewer = viewer;
    Q_EMIT viewerChanged();
    connect(viewer, &DocumentViewer::pageChanged, this, [this](int page) { _viewModel->changePage(page); });
    connect(viewer, &DocumentViewer::displayScaleChanged, this, [this](double scale) {
        _viewModel->setScale(scale);
        _viewModel->setIsFitted(_viewer->isFitted());
    });
    connect(viewer, &DocumentViewer::scrollOffsetChanged, this, [this] {
        _viewModel->setScrollOffset(_viewer->scrollOffset());
        _viewModel->setIsFitted(_viewer->isFitted());
    });
    connect(viewer, &DocumentViewer::includeAnnotationsChanged, this,
        [this] { _viewModel->setIncludeAnnotations(_viewer->includeAnnotations()); });
    connect(viewer, &QQuickItem::windowChanged, this, &DocumentCode::watchFocus);
    watchFocus();
    connectViewer();
}

void DocumentCode::setViewModel(DocVM* viewModel)
{
    if (_viewModel.get() == viewModel)
        return;
    _viewModel = viewModel ? sharedFrom(viewModel) : nullptr;
    Q_EMIT viewModelChanged();
    connectViewer();
}

void DocumentCode::connectViewer()
{
    _viewModelChanges.reset();
    if (!_viewer || !_viewModel)
        return;
    _viewer->switchTo(_viewModel->contextDoc());
    IAppContext& context = _viewModel->presentation().context;
    _selector = std::make_unique<DocumentSelectionHandler>(context);
    _linkFollowed = _selector->linkFollowed.subscribe([this](const PageDestination& destination) {
        if (destination.zoomPoint)
            _viewModel->jumpTo(destination);
        else
            _viewModel->changePageWithHistory(destination.pageNumber);
    });
    _viewer->setContext(&context);
    _viewer->setSelector(_selector.get());
    _viewer->setRasterizer(_viewModel->presentation().rasterizer);
    _viewer->setModal(&_viewModel->presentation().main.modal());
    _viewer->setRadialService(_viewModel->presentation().radial);
    _viewer->setScaleRange(DocVM::scaleRange());
    _viewer->setSelectedAnnotations(&_viewModel->selectedElements);
    _viewer->setSelectedText(&_viewModel->selectedText);
    for (const SyncedProperty& synced : syncedProperties)
        synced.apply(*_viewer, *_viewModel);
    applyTool();
    _viewModelChanges =
        _viewModel->propertyChanged.subscribe([this](const QString& property) { applyProperty(property); });
}

void DocumentCode::applyProperty(const QString& property)
{
    const auto isMatch = [&](const SyncedProperty& synced) { return property == QLatin1String(synced.property); };
    const auto apply = [this](const SyncedProperty& synced) {
        _viewer->runAfterStroke([self = QPointer(this), &synced] {
            if (self)
                synced.apply(*self->_viewer, *self->_viewModel);
        });
    };
    if (const auto* const synced = std::ranges::find_if(syncedProperties, isMatch);
        synced != std::end(syncedProperties))
        apply(*synced);
    else if (const auto* const trigger = std::ranges::find_if(triggers, isMatch); trigger != std::end(triggers))
        apply(*trigger);
    else if (property == u"tool")
        applyTool();
}

void DocumentCode::applyTool()
{
    auto& context = _viewModel->presentation().context;
    _viewer->setTool(ToolHandlerConverter(context).convert(context.tools().currentTool().value()));
}

bool DocumentCode::pressKey(int key, int modifiers)
{
    const auto pressed = Qt::KeyboardModifiers(modifiers);
    const bool isKeypad = pressed & Qt::KeypadModifier;
    const auto held = pressed & (Qt::ControlModifier | Qt::ShiftModifier | Qt::AltModifier | Qt::MetaModifier);
    if (key == Qt::Key_Delete && !held) {
        // Elements that are out of view are kept, because the user would not notice the deletion.
        if (_viewer && _viewer->boundingRect().intersects(_viewer->selectionArea()))
            _viewModel->commandDeleteSelectedElements.execute();
        return true;
    }
    // The viewer handles Escape itself, unless the menu of the selection has the focus.
    if (key == Qt::Key_Escape && _viewer && _viewer->selectNone())
        return true;
    if (key == Qt::Key_C && held == Qt::ControlModifier) {
        _viewModel->addSelectedElementsToCopyBuffer();
        return true;
    }
    if (key == Qt::Key_X && held == Qt::ControlModifier) {
        _viewModel->cutSelectedElements();
        return true;
    }
    if (isKeypad && !held)
        return false;
    // Ignores Shift for the plus sign and the zero, because some keyboard layouts require it to type them.
    const bool dependsOnLayout = key == Qt::Key_Plus || key == Qt::Key_0;
    const auto wanted = dependsOnLayout ? held & ~Qt::KeyboardModifiers(Qt::ShiftModifier) : held;
    const auto isMatch = [&](const Key& known) { return known.key == key && known.modifiers == wanted; };
    const auto* const found = std::ranges::find_if(keys, isMatch);
    if (found == std::end(keys))
        return false;
    (_viewModel.get()->*found->command).execute();
    return true;
}

// Starts a timer whenever another item gets the focus. After two seconds, `restoreFocus` returns the focus to the page,
// unless the item still needs it.
void DocumentCode::watchFocus()
{
    if (auto* const window = _viewer->window())
        connect(window, &QQuickWindow::activeFocusItemChanged, &_focusPause, qOverload<>(&QTimer::start),
            Qt::UniqueConnection);
}

void DocumentCode::restoreFocus()
{
    const auto* const window = _viewer ? _viewer->window() : nullptr;
    if (!window || !_viewer->isEnabled() || !_viewer->isVisible())
        return;
    const auto* const focused = window->activeFocusItem();
    if (!focused) // the window is inactive, and will restore its focus itself
        return;
    if (focused->property("pressed").toBool()) // waits, because a pressed button that loses the focus is not clicked
        return _focusPause.start();
    for (const auto* item = focused; item; item = item->parentItem())
        if (item == _viewer || needsFocus(*item))
            return;
    _viewer->forceActiveFocus();
}
