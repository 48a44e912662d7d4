#include <presentation/document/EditAnnotsVM.h>

#include <context/analytics/IAnalytics.h>
#include <framework/UiEvents.h>
#include <presentation/RunCommand.h>
#include <QScopeGuard>

namespace {

// Returns the value that all annotations have in common, or nothing if they differ.
template <class F> auto common(const std::vector<AnnotationMap>& maps, F valueOf)
{
    std::optional value(valueOf(maps.front()));
    const auto isSame = [&](const AnnotationMap& map) { return valueOf(map) == *value; };
    return std::ranges::all_of(maps, isSame) ? value : std::nullopt;
}

} // namespace

bool EditAnnotsVM::areAllAnnotsEditable(const IEditAnnotsVMDelegate::Elements& elements)
{
    return std::ranges::all_of(
        elements, [](const auto& element) { return AnnotationMap::create(element).has_value(); });
}

void EditAnnotsVM::notifyElementSelectionChanged()
{
    Maps maps;
    _currentlySelectedAnnotationTypes.clear();
    for (const auto& element : _delegate.getSelectedElements())
        if (const auto map = AnnotationMap::create(element)) {
            maps.push_back(*map);
            _currentlySelectedAnnotationTypes.push_back(map->name());
        }
    _panelEvents.clear();
    for (const AnnotationMap& map : maps)
        _panelEvents.push_back(subscribeOnUi(map.annotation().modified, [this](const auto&) {
            if (_edits == 0) // changed by undo, for example, and not by the panels
                notifyElementSelectionChanged();
        }));
    editablePropertyVMs.clear();
    if (maps.empty())
        return;
    std::vector<std::shared_ptr<AnnotationPanelBase>> panels{createColorPanel(maps)};
    const auto haveAll = [&](auto property) {
        return std::ranges::all_of(maps, [&](const AnnotationMap& map) { return (map.*property)().has_value(); });
    };
    if (haveAll(&AnnotationMap::thickness))
        panels.push_back(createSizePanel(maps, QStringLiteral("Thickness"), {1, 20}, 10, &AnnotationMap::thickness));
    if (haveAll(&AnnotationMap::fontSize))
        panels.push_back(createSizePanel(maps, QStringLiteral("Font Size"), {6, 72}, 32, &AnnotationMap::fontSize));
    editablePropertyVMs.addRange(std::move(panels));
}

std::shared_ptr<ColorSwatchVM> EditAnnotsVM::createColorPanel(const Maps& maps)
{
    constexpr double mixedOpacity = 0.5;
    const auto color = common(maps, [](const AnnotationMap& map) { return map.color().withAlpha(255); });
    const auto opacity = common(maps, [](const AnnotationMap& map) { return double(map.color().opacity()); });
    const auto panel = makeShared<ColorSwatchVM>();
    panel->setTitle(QStringLiteral("Color"));
    panel->selectedColor.set(color.value_or(ColorComponents()));
    panel->setIsMultiColorSelection(!color);
    panel->setSelectedOpacity(opacity.value_or(mixedOpacity));
    panel->setIsMultiOpacitySelection(!opacity);
    _panelEvents.push_back(panel->colorPicked.subscribe([this, maps](ColorComponents picked) {
        edit(maps, [picked](const AnnotationMap& map) { return map.withColor(picked); }).forget();
    }));
    _panelEvents.push_back(panel->opacityPicked.subscribe([this, maps](double picked) {
        edit(maps, [picked](const AnnotationMap& map) { return map.withOpacity(picked); }).forget();
    }));
    return panel;
}

std::shared_ptr<SizeVM> EditAnnotsVM::createSizePanel(const Maps& maps, const QString& title, Range<double> range,
    double mixedSize, std::optional<double> (AnnotationMap::*size)() const)
{
    const auto common = ::common(maps, [&](const AnnotationMap& map) { return *(map.*size)(); });
    const auto panel = makeShared<SizeVM>();
    panel->setTitle(title);
    panel->setMinSize(range.min());
    panel->setMaxSize(range.max());
    panel->setSize(common.value_or(mixedSize));
    panel->setIsMultiSizeSelection(!common);
    _panelEvents.push_back(panel->sizePicked.subscribe([this, maps](double picked) {
        edit(maps, [picked](const AnnotationMap& map) { return map.withSize(picked); }).forget();
    }));
    return panel;
}

Task<> EditAnnotsVM::edit(Maps maps, MakeArgs makeArgs)
{
    const auto self = sharedFrom(this);
    std::vector<AnnotationMap::Args> args;
    for (const AnnotationMap& map : maps)
        args.push_back(makeArgs(map));
    const std::function<Task<>()> work = [&] { return _delegate.getDataEditor()->editAnnots(args); };
    ++_edits;
    const auto ended = qScopeGuard([this] { --_edits; });
    if (co_await runTold(_context, *this, QStringLiteral("Unable to change the selection"), work))
        _hasPerformedEdit = true;
    else
        notifyElementSelectionChanged(); // the panels show the unchanged values again
}

void EditAnnotsVM::logEditingFinished() const
{
    const QString outcome = _hasPerformedEdit ? QStringLiteral("Success") : QStringLiteral("Failure");
    IAnalytics& analytics = _delegate.getAnalytics();
    for (const char* const type : _currentlySelectedAnnotationTypes)
        analytics.trackEvent(
            AnalyticsCategory::Document, QStringLiteral("EditAnnotation.Type:%1, %2").arg(type, outcome));
    analytics.trackEvent(AnalyticsCategory::Document, QStringLiteral("EditAnnotation.UserFlow:%1").arg(outcome));
}

Task<> EditAnnotsVM::onDispose()
{
    _panelEvents.clear();
    editablePropertyVMs.clear();
    return completedTask();
}
