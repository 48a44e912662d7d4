#include <radial/hud/RadialHudCode.h>

#include <context/ITranslation.h>
#include <context/tools/ITools.h>
#include <context/tools/ToolKind.h>
#include <drawing/Conversions.h>
#include <framework/Numbers.h>
#include <radial/ToolSizes.h>

#include <QLocale>

using enum HudItem;

namespace {

const char* labelOf(HudItem kind)
{
    switch (kind) {
    case Opacity:
        return "Opacity";
    case Thickness:
        return "Thickness";
    case GridOverlay:
        return "Grid Overlay";
    case Unknown:
        break;
    }
    return "";
}

// Returns the values that the rotary dial can change for this type of tool.
std::vector<HudItem> valuesOf(ToolType type)
{
    std::vector<HudItem> values;
    if (ToolKind::has(type, ToolKind::Sized))
        values.push_back(Thickness);
    if (ToolKind::has(type, ToolKind::Translucent))
        values.push_back(Opacity);
    return values;
}

} // namespace

void RadialHudCode::setViewModel(WorkspaceViewModel* viewModel)
{
    _viewModel = viewModel;
    Q_EMIT viewModelChanged();
    updateEntries();
}

void RadialHudCode::setDocument(DocVM* document)
{
    const bool isSame = _document == document;
    _document = document;
    if (!isSame)
        Q_EMIT documentChanged();
    updateEntries();
}

QStringList RadialHudCode::modeNames() const
{
    if (!_viewModel)
        return {};
    QStringList names;
    for (const PageOverlayMode mode : IMain::pageGridModes())
        names << _viewModel->presentation().context.translation().get(mode);
    return names;
}

void RadialHudCode::updateEntries()
{
    if (!_viewModel || !_viewModel->presentation().radial)
        return;
    if (!_document) {
        _toolChanged.reset();
        for (const HudItem kind : {Opacity, Thickness, GridOverlay})
            disable(kind);
        return;
    }
    if (!_entries.empty())
        return; // the dial's menu already has its entries, which are the same for all documents
    const auto& currentTool = _viewModel->presentation().context.tools().currentTool();
    _toolChanged = currentTool.attachAndNotify([this](auto*, const auto&, const auto& tool) { onToolChanged(tool); });
    enable(GridOverlay, false);
}

void RadialHudCode::onToolChanged(const std::shared_ptr<Tool>& tool)
{
    if (!tool) {
        disable(Opacity);
        disable(Thickness);
        return;
    }
    if (tool->type == ToolType::TextInsert)
        return; // the menu keeps the entries of the previous tool, which now change the size and opacity of the text
    bool isFirst = true;
    for (const HudItem kind : valuesOf(tool->type))
        enable(kind, std::exchange(isFirst, false));
}

void RadialHudCode::enable(HudItem kind, bool autoSelect)
{
    const auto dial = _viewModel->presentation().radial;
    auto& [item, events] = _entries[kind];
    if (!item) {
        item = dial->addItem(static_cast<int>(kind), QString::fromLatin1(labelOf(kind)));
        const auto rotate = [this, kind, resolution = item->resolution()](
                                Angle rotation) { onRotated(kind, resolution, rotation); };
        const auto select = [this, kind](auto*, bool, bool isSelected) { onSelectionChanged(kind, isSelected); };
        events = {item->rotated.subscribe(rotate), item->isSelected().changed.subscribe(select)};
    }
    if (autoSelect)
        dial->trySelectItem(item);
}

void RadialHudCode::disable(HudItem kind)
{
    if (const auto entry = _entries.extract(kind))
        _viewModel->presentation().radial->removeItem(entry.mapped().item);
}

// Does not emit `valueChanged`, because the selected value is not shown until the dial is rotated.
void RadialHudCode::onSelectionChanged(HudItem kind, bool isSelected)
{
    if (isSelected)
        setSelectedItem(kind);
    else if (selectedItem() == kind)
        setSelectedItem(Unknown);
}

void RadialHudCode::onRotated(HudItem kind, Angle resolution, Angle rotation)
{
    if (kind == GridOverlay)
        return changeGridOverlay(rotation);
    const auto tool = _viewModel->presentation().context.tools().currentTool().value();
    if (!tool)
        return disable(kind);
    if (std::ranges::count(valuesOf(tool->type), kind) == 0)
        return;
    setColor(toQt(tool->color.value()));
    if (kind == Thickness)
        changeThickness(*tool, resolution, rotation);
    else
        changeOpacity(*tool, resolution, rotation);
    Q_EMIT valueChanged();
}

// Changes the thickness by half a point per step of the dial, which is 5 degrees. Clockwise rotation has a negative
// angle, and increases the thickness.
void RadialHudCode::changeThickness(Tool& tool, Angle resolution, Angle rotation)
{
    constexpr double pointsPerDegree = 0.1;
    const float step = float(resolution.degrees() * pointsPerDegree);
    const double value = snapTo(tool.thickness.value(), step) - rotation.degrees() * pointsPerDegree;
    const auto [minimum, maximum] = sizesOf(tool);
    tool.thickness.set(std::clamp(float(std::round(value * 10) / 10), minimum, maximum));
    setThicknessValue(tool.thickness.value());
    const QString text = QLocale().toString(thicknessValue(), 'f', 1);
    setText((thicknessValue() < 1 ? text.mid(1) : text) + QStringLiteral(" pts"));
}

void RadialHudCode::changeOpacity(Tool& tool, Angle resolution, Angle rotation)
{
    constexpr double partPerDegree = 0.01;
    const ProportionF step = float(resolution.degrees() * partPerDegree);
    const double value = snapTo(tool.opacity.value(), step) - rotation.degrees() * partPerDegree;
    tool.opacity.set(std::clamp(float(std::round(value * 100) / 100), 0.05F, 1.0F));
    setOpacityValue(tool.opacity.value());
    setText(QStringLiteral("%1%").arg(std::lround(opacityValue() * 100)));
}

// Selects the next pattern after a clockwise rotation, otherwise the previous one. Does not wrap around.
void RadialHudCode::changeGridOverlay(Angle rotation)
{
    if (!_document)
        return disable(GridOverlay);
    const auto& modes = IMain::pageGridModes();
    const int index = static_cast<int>(std::ranges::find(modes, _document->selectedOverlayMode()) - modes.begin());
    setSelectedMode(index);
    Q_EMIT valueChanged();
    const int next = index + (rotation < Angle() ? 1 : -1);
    if (next < 0 || next >= static_cast<int>(modes.size()))
        return;
    _document->setSelectedOverlayMode(modes[next]);
    setSelectedMode(next);
}
