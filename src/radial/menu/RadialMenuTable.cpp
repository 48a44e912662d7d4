#include <radial/menu/RadialMenuTable.h>

#include <cmath>
#include <numeric>

namespace {

using namespace RadialActions;
using enum RadialPage;
using enum ToolType;
using Workspace = WorkspaceViewModel;

constexpr RadialRow rows[] = {
    // Page, angle, action of the button, action of the outer ring segment, label, icon. Only the top and the bottom
    // have room for long labels.
    {TopMenu, 0, SelectTool{Pan}, OpenPage{PanMenu}},
    {TopMenu, 45, SelectTool{Pen1}, OpenOptions{}},
    {TopMenu, 90, SelectTool{Pen2}, OpenOptions{}},
    {TopMenu, 135, AddFavourite{}, OpenPage{FavoritesMenu}, "Favorite", "Favourites"},
    {TopMenu, 180, OpenPage{InsertMenu}, OpenPage{InsertMenu}, "Insert", "Add"},
    {TopMenu, 225, SelectReviewTool{}, OpenPage{HighlightMenu}},
    {TopMenu, 270, RunCommand{&Workspace::commandUndo}, OpenPage{UndoMenu}, "Undo", "Undo"},
    {TopMenu, 315, SelectTool{Eraser}, OpenOptions{StrokeMenu}},

    {PanMenu, 0, SelectTool{GroupSelect}},
    {PanMenu, 90, SelectTool{LineSelect}},
    {PanMenu, 180, SelectTool{LaserPen}, OpenOptions{}},
    {PanMenu, 270, SelectTool{TextSelect}},

    {OptionsMenu, 0, PickColor{}, OpenPage{BlueMenu}, "Blue"},
    {OptionsMenu, 45, PickColor{}, OpenPage{BlackMenu}, "Black"},
    {OptionsMenu, 90, PickOpacity{}, PickOpacity{}, "Opacity", "Opacity"},
    {OptionsMenu, 135, PickSize{}, {}, "Size"},
    {OptionsMenu, 180, TypeSize{}, PickSize{}, "Exact size"},
    {OptionsMenu, 225, PickColor{}, OpenPage{YellowMenu}, "Yellow"},
    {OptionsMenu, 270, PickColor{}, OpenPage{RedMenu}, "Red"},
    {OptionsMenu, 315, PickColor{}, OpenPage{GreenMenu}, "Green"},

    {FavoritesMenu, 0, AddFavourite{ImageInsertFromFile}},
    {FavoritesMenu, 90, AddFavourite{ImageInsertFromCamera}},
    {FavoritesMenu, 180, AddFavourite{Redo}},
    {FavoritesMenu, 270, AddFavourite{Undo}},

    {InsertMenu, 0, OpenPage{InsertShapeMenu}, OpenPage{InsertShapeMenu}, "Shapes", "ToolRectangle"},
    {InsertMenu, 45, SelectTool{TextInsert}, OpenOptions{}},
    {InsertMenu, 90, SelectTool{Bookmark}},
    {InsertMenu, 135, SelectTool{NoteInsert}},
    {InsertMenu, 225, SelectTool{Signature}},
    {InsertMenu, 270, OpenPage{InsertImageMenu}, OpenPage{InsertImageMenu}, "Picture", "Image"},
    {InsertMenu, 315, OpenPage{InsertMeasureMenu}, OpenPage{InsertMeasureMenu}, "Measure", "ToolDistance"},

    {InsertImageMenu, 90, RunCommand{&Workspace::commandInsertImageFromCamera}, {}, "Camera", "Camera"},
    {InsertImageMenu, 270, RunCommand{&Workspace::commandInsertImageFromFile}, {}, "File", "Folder"},

    {InsertMeasureMenu, 0, SelectTool{MeasureAreaPolygon}, OpenOptions{}},
    {InsertMeasureMenu, 90, SelectTool{MeasureLinear}, OpenOptions{}},
    {InsertMeasureMenu, 180, SelectTool{MeasureAreaRectangle}, OpenOptions{}},
    {InsertMeasureMenu, 270, SelectTool{MeasureCalibration}},

    {InsertShapeMenu, 0, SelectTool{ShapePolygon}, OpenOptions{}},
    {InsertShapeMenu, 45, SelectTool{ShapeRectangleCloud}, OpenOptions{}},
    {InsertShapeMenu, 135, SelectTool{ShapeArrow}, OpenOptions{}},
    {InsertShapeMenu, 180, SelectTool{ShapeEllipse}, OpenOptions{}},
    {InsertShapeMenu, 225, SelectTool{ShapeLine}, OpenOptions{}},
    {InsertShapeMenu, 315, SelectTool{ShapeRectangle}, OpenOptions{}},

    {HighlightMenu, 0, SelectTool{TextHighlight}, OpenOptions{}},
    {HighlightMenu, 90, SelectTool{TextUnderline}, OpenOptions{}},
    {HighlightMenu, 135, SelectTool{TextStrikeout}, OpenOptions{}},
    {HighlightMenu, 225, SelectTool{TextSquiggly}, OpenOptions{}},
    {HighlightMenu, 270, SelectTool{TextReviewEraser}},

    {UndoMenu, 90, RunCommand{&Workspace::commandRedo}, {}, "Redo", "Redo"},
    {UndoMenu, 270, RunCommand{&Workspace::commandUndo, true}, {}, "Undo", "Undo"},
};

// Shades are listed clockwise from the top. The first one is the default. Screen readers read the names.
struct Shade {
    ColorComponents color;
    const char* name;
};
struct Shades {
    RadialPage page;
    Shade shades[8];
};
constexpr Shades shades[] = {
    {BlueMenu,
        {{0xFF3676F5, "Blue"}, {0xFF36B5F5, "Sky blue"}, {0xFF3496C7, "Steel blue"}, {0xFF004B70, "Navy blue"},
            {0xFF204EFF, "Royal blue"}, {0xFF7670C2, "Lavender"}, {0xFFBA78E6, "Violet"}, {0xFFF278E6, "Pink"}}},
    {BlackMenu,
        {{0xFF000000, "Black"}, {0xFF2B2B2B, "Charcoal"}, {0xFF4D4D4D, "Graphite"}, {0xFF6E6E6E, "Dark gray"},
            {0xFF9E9E9E, "Medium gray"}, {0xFFD0D0D0, "Gray"}, {0xFFE7E7E7, "Light gray"}, {0xFFFFFFFF, "White"}}},
    {YellowMenu,
        {{0xFFF8E71C, "Yellow"}, {0xFFFFF59D, "Pale yellow"}, {0xFFF8C11C, "Golden yellow"},
            {0xFFFDA13B, "Light orange"}, {0xFFF0963E, "Orange"}, {0xFFC98A00, "Ocher"}, {0xFF8A6A00, "Bronze"},
            {0xFFFFFF00, "Bright yellow"}}},
    {RedMenu,
        {{0xFFFF4F68, "Coral"}, {0xFFFC5A5A, "Light red"}, {0xFFFF8F70, "Salmon"}, {0xFFFD683B, "Orange red"},
            {0xFFC14522, "Rust"}, {0xFF822F2F, "Brown"}, {0xFFFF3583, "Magenta"}, {0xFFFF6FA6, "Rose"}}},
    {GreenMenu,
        {{0xFF8FD136, "Green"}, {0xFF94FF5F, "Light green"}, {0xFF78FFD7, "Aquamarine"}, {0xFF16D59D, "Mint"},
            {0xFF0F8F74, "Teal"}, {0xFF1C6B33, "Dark green"}, {0xFF3F9B2F, "Leaf green"}, {0xFF8FB536, "Olive green"}}},
};

constexpr auto strokes = [] {
    std::array<int, 20> values{};
    std::iota(values.begin(), values.end(), 1);
    return values;
}();
constexpr auto opacities = [] {
    std::array<int, 19> values{};
    for (int percent = 10; int& value : values)
        value = std::exchange(percent, percent + 5);
    return values;
}();
constexpr std::array textSizes{8, 9, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};

} // namespace

std::optional<RadialRow> RadialRow::find(RadialPage page, int angle)
{
    if (const auto* const found = std::ranges::find(shades, page, &Shades::page); found != std::end(shades)) {
        const Shade& shade = found->shades[angle / 45];
        return RadialRow{page, angle, PickColor{}, {}, shade.name, "", shade.color};
    }
    const auto isMatch = [&](const RadialRow& row) { return row.page == page && row.angle == angle; };
    const auto* const found = std::ranges::find_if(rows, isMatch);
    return found == std::end(rows) ? std::nullopt : std::optional(*found);
}

std::span<const int> RadialValues::values(RadialPage page)
{
    switch (page) {
    case StrokeMenu:
        return strokes;
    case OpacityMenu:
        return opacities;
    case TextSizeMenu:
        return textSizes;
    default:
        return {};
    }
}

std::optional<double> RadialValues::angleOf(RadialPage page, double value)
{
    constexpr double first = 270;
    constexpr double step = 18;
    switch (page) {
    case StrokeMenu:
        return value >= 1 && value <= 20 ? std::optional(first + (value - 1) * step) : std::nullopt;
    case OpacityMenu:
        return first + (value - 10) / 5 * step;
    case TextSizeMenu: {
        const auto* const found = std::ranges::find(textSizes, static_cast<int>(value));
        if (found == textSizes.end())
            return std::nullopt;
        return std::fmod(first + double(found - textSizes.begin()) * step, 360);
    }
    default:
        return std::nullopt;
    }
}
