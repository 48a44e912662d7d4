#pragma once

#include <presentation/workspace/WorkspaceViewModel.h>

#include <variant>

namespace RadialPages {
Q_NAMESPACE
QML_NAMED_ELEMENT(RadialPage)
enum class RadialPage {
    TopMenu,
    PanMenu,
    OptionsMenu, // color, opacity and size of a tool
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
    // Pages with a ring of values instead of buttons.
    StrokeMenu,
    OpacityMenu,
    TextSizeMenu,
};
Q_ENUM_NS(RadialPage)
} // namespace RadialPages
using RadialPages::RadialPage;

// Actions of the buttons and of the outer ring segments.
namespace RadialActions {
struct SelectTool {
    ToolType type;
};
struct SelectReviewTool { }; // the text markup tool that was used last
struct OpenPage {
    RadialPage page;
};
struct OpenOptions { // selects the button's tool first, and opens a page with its options
    RadialPage page = RadialPage::OptionsMenu;
};
struct RunCommand {
    DelegateCommand<> WorkspaceViewModel::* command;
    bool isOnPress = false; // a mouse or pen runs it when pressed, not when released
};
struct AddFavourite {
    std::optional<ToolType> type; // the current tool if empty
};
struct PickColor { };
struct PickOpacity { };
struct PickSize { };
struct TypeSize { };
} // namespace RadialActions
using RadialAction = std::variant<std::monostate, RadialActions::SelectTool, RadialActions::SelectReviewTool,
    RadialActions::OpenPage, RadialActions::OpenOptions, RadialActions::RunCommand, RadialActions::AddFavourite,
    RadialActions::PickColor, RadialActions::PickOpacity, RadialActions::PickSize, RadialActions::TypeSize>;

// Defines one button. Each page of the menu has up to eight buttons, 45 degrees apart.
struct RadialRow {
    RadialPage page;
    int angle; // in degrees, clockwise from the top
    RadialAction tap;
    RadialAction expand = {}; // if empty, there is no outer ring segment
    // Empty for buttons that select a tool: these show the tool's own label, icon and color.
    const char* label = "";
    const char* icon = "";
    ColorComponents color = 0;

    static std::optional<RadialRow> find(RadialPage page, int angle);
};

// The values on a ring, and their positions, which are 18 degrees apart.
namespace RadialValues {
std::span<const int> values(RadialPage page); // empty if the page has buttons
// Returns the angle at which the needle points to a value, in degrees clockwise from the top. The angle may exceed 360
// degrees. Returns nothing if the ring has no position for the value. Opacities are in percent.
std::optional<double> angleOf(RadialPage page, double value);
} // namespace RadialValues
