#pragma once

#include <context/tools/Tool.h>
#include <presentation/workspace/WorkspaceViewModel.h>

#include <QColor>
#include <QPointer>

// Values that the user can change with the rotary dial.
namespace HudItems {
Q_NAMESPACE
QML_NAMED_ELEMENT(HudItem)
enum class HudItem {
    Unknown = 0,
    Opacity = IRadialService::Opacity,
    Thickness = IRadialService::Thickness,
    GridOverlay = IRadialService::GridOverlay
};
Q_ENUM_NS(HudItem)
} // namespace HudItems
using HudItems::HudItem;

// Lets the rotary dial change the opacity and the thickness of the current tool, and the pattern on the pages, such as
// a grid, while a document is open. Each change is shown for a moment.
class RadialHudCode : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(DocVM* document READ document WRITE setDocument NOTIFY documentChanged REQUIRED)

    PROPERTY(HudItems::HudItem, selectedItem, setSelectedItem) // the value that the dial changes
    PROPERTY(double, thicknessValue, setThicknessValue)
    PROPERTY(double, opacityValue, setOpacityValue)
    PROPERTY(QColor, color, setColor) // color of the current tool
    PROPERTY(QString, text, setText) // the value as text, with its unit
    PROPERTY(int, selectedMode, setSelectedMode) // index of the page's current pattern in `modeNames`
    // Names of the patterns that can be drawn on a page, such as "Graph paper 1 cm". The first one is "None".
    Q_PROPERTY(QStringList modeNames READ modeNames NOTIFY viewModelChanged)

public:
    RadialHudCode() : NotifyBase(Owner::Qml) { }

    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    DocVM* document() const { return _document; }
    void setDocument(DocVM* document);
    QStringList modeNames() const;

    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void documentChanged();
    Q_SIGNAL void valueChanged(); // emitted when the dial was rotated, so that the value is shown

private:
    struct Entry {
        std::shared_ptr<IRadialServiceItem> item;
        std::array<Subscription, 2> events;
    };

    void updateEntries();
    void onToolChanged(const std::shared_ptr<Tool>& tool);
    void enable(HudItem kind, bool autoSelect);
    void disable(HudItem kind);
    void onSelectionChanged(HudItem kind, bool isSelected);
    void onRotated(HudItem kind, Angle resolution, Angle rotation);
    void changeThickness(Tool& tool, Angle resolution, Angle rotation);
    void changeOpacity(Tool& tool, Angle resolution, Angle rotation);
    void changeGridOverlay(Angle rotation);

    QPointer<WorkspaceViewModel> _viewModel;
    QPointer<DocVM> _document;
    Subscription _toolChanged;
    std::map<HudItem, Entry> _entries;
};
