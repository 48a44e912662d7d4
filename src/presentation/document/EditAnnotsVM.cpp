#include <presentation/document/EditAnnotsVM.h>

#include <context/analytics/IAnalytics.h>
#include <framework/UiEvents.h>
#include <presentation/RunCommand.h>
#include <QScopeGuard>

namespace {

// Returns the value that all annotations have in common, or nothing if they differ.
template <class F> auto common(const std::vector<EditableAnnotation>& editables, F valueOf)
{
    std::optional value(valueOf(editables.front()));
    const auto isSame = [&](const EditableAnnotation& editable) { return valueOf(editable) == *value; };
    return std::ranges::all_of(editables, isSame) ? value : std::nullopt;
}

} // namespace

bool EditAnnotsVM::areAllAnnotsEditable(const IEditAnnotsVMDelegate::Elements& elements)
{
    return std::ranges::all_of(
        elements, [](const auto& element) { return EditableAnnotation::create(element).has_value(); });
}

void EditAnnotsVM::notifyElementSelectionChanged()
{
    Editables editables;
    _currentlySelectedAnnotationTypes.clear();
    for (const auto& element : _delegate.getSelectedElements())
        if (const auto editable = EditableAnnotation::create(element)) {
            editables.push_back(*editable);
            _currentlySelectedAnnotationTypes.push_back(editable->name());
        }
    _panelEvents.clear();
    for (const EditableAnnotation& editable : editables)
        _panelEvents.push_back(subscribeOnUi(editable.annotation().modified, [this](const auto&) {
            if (_runningEdits == 0) // changed by undo, for example, and not by the panels
                notifyElementSelectionChanged();
        }));
    editablePropertyVMs.clear();
    if (editables.empty())
        return;
    std::vector<std::shared_ptr<AnnotationPanelBase>> panels{createColorPanel(editables)};
    const auto haveAll = [&](auto property) {
        return std::ranges::all_of(
            editables, [&](const EditableAnnotation& editable) { return (editable.*property)().has_value(); });
    };
    if (haveAll(&EditableAnnotation::thickness))
        panels.push_back(
            createSizePanel(editables, QStringLiteral("Thickness"), {1, 20}, 10, &EditableAnnotation::thickness));
    if (haveAll(&EditableAnnotation::fontSize))
        panels.push_back(
            createSizePanel(editables, QStringLiteral("Font Size"), {6, 72}, 32, &EditableAnnotation::fontSize));
    editablePropertyVMs.addRange(std::move(panels));
}

std::shared_ptr<ColorSwatchVM> EditAnnotsVM::createColorPanel(const Editables& editables)
{
    constexpr double mixedOpacity = 0.5;
    const auto color =
        common(editables, [](const EditableAnnotation& editable) { return editable.color().withAlpha(255); });
    const auto opacity =
        common(editables, [](const EditableAnnotation& editable) { return double(editable.color().opacity()); });
    const auto panel = makeShared<ColorSwatchVM>();
    panel->setTitle(QStringLiteral("Color"));
    panel->selectedColor.set(color.value_or(ColorComponents()));
    panel->setIsMultiColorSelection(!color);
    panel->setSelectedOpacity(opacity.value_or(mixedOpacity));
    panel->setIsMultiOpacitySelection(!opacity);
    _panelEvents.push_back(panel->colorPicked.subscribe([this, editables](ColorComponents picked) {
        edit(editables, [picked](const EditableAnnotation& editable) { return editable.withColor(picked); }).forget();
    }));
    _panelEvents.push_back(panel->opacityPicked.subscribe([this, editables](double picked) {
        edit(editables, [picked](const EditableAnnotation& editable) { return editable.withOpacity(picked); }).forget();
    }));
    return panel;
}

std::shared_ptr<SizeVM> EditAnnotsVM::createSizePanel(const Editables& editables, const QString& title,
    Range<double> range, double mixedSize, std::optional<double> (EditableAnnotation::*size)() const)
{
    const auto common = ::common(editables, [&](const EditableAnnotation& editable) { return *(editable.*size)(); });
    const auto panel = makeShared<SizeVM>();
    panel->setTitle(title);
    panel->setMinSize(range.min());
    panel->setMaxSize(range.max());
    panel->setSize(common.value_or(mixedSize));
    panel->setIsMultiSizeSelection(!common);
    _panelEvents.push_back(panel->sizePicked.subscribe([this, editables](double picked) {
        edit(editables, [picked](const EditableAnnotation& editable) { return editable.withSize(picked); }).forget();
    }));
    return panel;
}

Task<> EditAnnotsVM::edit(Editables editables, MakeArgs makeArgs)
{
    const auto self = sharedFrom(this);
    std::vector<EditableAnnotation::Args> args;
    for (const EditableAnnotation& editable : editables)
        args.push_back(makeArgs(editable));
    const std::function<Task<>()> work = [&] { return _delegate.getDataEditor()->editAnnots(args); };
    ++_runningEdits;
    const auto ended = qScopeGuard([this] { --_runningEdits; });
    if (co_await runReportingErrors(_context, *this, QStringLiteral("Unable to change the selection"), work))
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
