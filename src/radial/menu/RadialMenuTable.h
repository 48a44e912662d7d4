#pragma once

#include <presentation/workspace/WorkspaceViewModel.h>

#include <variant>

// The pages of the radial menu.
namespace RadialPages {
Q_NAMESPACE
QML_NAMED_ELEMENT(RadialPage)
enum class RadialPage {
    TopMenu,
    PanMenu,
    OptionsMenu, // what the tool in hand draws with
    BlueMenu,
    BlackMenu,
    YellowMenu,
    RedMenu,
    GreenMenu,
    FavoritesMenu,
    InsertMenu,
    InsertImageMenu,
    InsertMeasureMenu,
    InsertShapeMenu,
    HighlightMenu,
    UndoMenu,
    // On these a ring of values takes the place of the buttons.
    StrokeMenu,
    OpacityMenu,
    TextSizeMenu,
};
Q_ENUM_NS(RadialPage)
} // namespace RadialPages
using RadialPages::RadialPage;

// What a button, or the piece of the ring beside it, does.
namespace RadialActions {
struct SelectTool {
    ToolType type;
};
struct SelectReviewTool { }; // the mark on text that was chosen last
struct OpenPage {
    RadialPage page;
};
struct OpenOptions { // of the button's own tool, which is taken in hand first
    RadialPage page = RadialPage::OptionsMenu;
};
struct RunCommand {
    DelegateCommand<> WorkspaceViewModel::* command;
    bool isOnPress = false; // of a mouse or a pen, not only when they let go
};
struct AddFavourite {
    std::optional<ToolType> type; // none: the tool in hand
};
struct PickColor { };
struct PickOpacity { };
struct PickSize { };
struct TypeSize { };
} // namespace RadialActions
using RadialAction = std::variant<std::monostate, RadialActions::SelectTool, RadialActions::SelectReviewTool,
    RadialActions::OpenPage, RadialActions::OpenOptions, RadialActions::RunCommand, RadialActions::AddFavourite,
    RadialActions::PickColor, RadialActions::PickOpacity, RadialActions::PickSize, RadialActions::TypeSize>;

// One button. Each page has room for eight of them, 45 degrees apart.
struct RadialRow {
    RadialPage page;
    int angle; // in degrees, clockwise from the top
    RadialAction tap;
    RadialAction expand = {}; // nothing: the ring is plain there
    // Those of a tool come from the tool.
    const char* label = "";
    const char* icon = "";
    ColorComponents color = 0;

    static std::optional<RadialRow> find(RadialPage page, int angle);
};

// The values on a ring, and where they stand: 18 degrees apart.
namespace RadialMeter {
std::span<const int> values(RadialPage page); // none: the page has buttons
// In degrees, clockwise from the top and up to 612; the same for the needle and for the value that it points at.
// Nothing for a value without a place. Opacities count in percent.
std::optional<double> angleOf(RadialPage page, double value);
} // namespace RadialMeter
