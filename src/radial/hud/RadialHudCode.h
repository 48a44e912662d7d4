#pragma once

#include <context/tools/Tool.h>
#include <presentation/workspace/WorkspaceViewModel.h>

#include <QColor>
#include <QPointer>

// What the wheel can change here. The numbers are those of its entries.
namespace HudItems {
Q_NAMESPACE
QML_NAMED_ELEMENT(HudItem)
enum class HudItem { Unknown = 0, Opacity = 2, Thickness = 3, GridOverlay = 4 };
Q_ENUM_NS(HudItem)
} // namespace HudItems
using HudItems::HudItem;

// Lets the wheel change the opacity and the thickness of the tool in hand, and the pattern on the pages, while a
// document is open. Whatever changes is shown for a moment.
class RadialHudCode : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(DocVM* document READ document WRITE setDocument NOTIFY documentChanged REQUIRED)

    PROPERTY(HudItems::HudItem, selectedItem, setSelectedItem) // what a turn would change
    PROPERTY(double, thicknessValue, setThicknessValue)
    PROPERTY(double, opacityValue, setOpacityValue)
    PROPERTY(QColor, color, setColor) // of the tool
    PROPERTY(QString, text, setText) // the value in words
    PROPERTY(int, selectedMode, setSelectedMode) // the pattern's place among their names
    Q_PROPERTY(QStringList modeNames READ modeNames NOTIFY viewModelChanged)

public:
    RadialHudCode() : NotifyBase(Owner::Markup) { }

    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    DocVM* document() const { return _document; }
    void setDocument(DocVM* document);
    QStringList modeNames() const;

    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void documentChanged();
    Q_SIGNAL void valueTurned(); // time to show it

private:
    struct Entry {
        std::shared_ptr<IRadialServiceItem> item;
        std::array<Subscription, 2> events;
    };

    void follow();
    void onToolChanged(const std::shared_ptr<Tool>& tool);
    void enable(HudItem kind, bool autoSelect);
    void disable(HudItem kind);
    void onSelectionChanged(HudItem kind, bool isSelected);
    void onRotated(HudItem kind, Angle resolution, Angle rotation);
    void turnThickness(Tool& tool, Angle resolution, Angle rotation);
    void turnOpacity(Tool& tool, Angle resolution, Angle rotation);
    void turnGridOverlay(Angle rotation);

    QPointer<WorkspaceViewModel> _viewModel;
    QPointer<DocVM> _document;
    Subscription _toolChanged;
    std::map<HudItem, Entry> _entries;
};
