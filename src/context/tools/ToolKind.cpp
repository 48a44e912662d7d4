#include <algorithm>
#include <context/tools/ToolKind.h>

namespace {

using namespace ColorPalette;
using enum ToolType;

constexpr int None = 0;
constexpr int Action = ToolKind::SingleAction | ToolKind::Unique;
constexpr int Unique = ToolKind::Unique;
constexpr int Sized = ToolKind::Sized;
constexpr int Drawing = ToolKind::Sized | ToolKind::Translucent | ToolKind::Coloured;
constexpr int TextMarkup = ToolKind::TextReview | ToolKind::Translucent | ToolKind::Coloured;

constexpr ToolKind toolKinds[] = {
    {LineSelect, None, 1, 0, black, "Line Select", "ToolLineSelect", "LineSelect"},
    {TextSelect, Unique, 1, 0, black, "Text Select", "ToolTextSelect", "TextSelect"},
    {GroupSelect, Unique, 1, 0, black, "Group Select", "ToolArrowSelect", "GroupSelect"},
    {MeasureCalibration, Unique, 1, 0, black, "Calibrate", "ToolCalibrate", "MeasureCalibration"},
    {NoteInsert, Unique, 1, 0, black, "Note", "ToolNote", "NoteInsert"},
    {SoundInsert, Unique, 1, 0, black, "Sound", "", "SoundInsert"},
    {Bookmark, Unique, 1, 0, black, "Bookmark", "Bookmark", "Bookmark"},
    {Undo, Action, 1, 0, black, "Undo", "Undo", "Undo"},
    {Redo, Action, 1, 0, black, "Redo", "Redo", "Redo"},
    {ImageInsertFromFile, Action, 1, 0, black, "File", "Folder", "ImageInsertFromFile"},
    {ImageInsertFromCamera, Action, 1, 0, black, "Camera", "Camera", "ImageInsertFromCamera"},
    {Signature, Unique, 1, 0.5F, black, "Signature", "ToolSignature", "Signature"},
    {TextInsert, Drawing, 1, 12, black, "Text", "ToolTextInsert", "TextInsert"},
    {Pen1, Drawing, 1, 2, black, "Pen", "ToolPen", "Pen"},
    {Pen2, Drawing, 0.4F, 12, yellow, "Pen", "ToolPen", "Pen"}, // highlighter
    {ShapeArrow, Drawing, 1, 5, black, "Arrow", "ToolArrow", "ShapeArrow"},
    {ShapeEllipse, Drawing, 1, 5, blue, "Ellipse", "ToolEllipse", "ShapeEllipse"},
    {ShapeLine, Drawing, 1, 3, green, "Line", "ToolLine", "ShapeLine"},
    {ShapeRectangleCloud, Drawing, 1, 3, red, "Cloud", "ToolRectangleCloud", "ShapeRectangleCloud"},
    {ShapeRectangle, Drawing, 1, 3, red, "Rectangle", "ToolRectangle", "ShapeRectangle"},
    {TextHighlight, TextMarkup, 1, 1, yellow, "Highlight", "ToolTextHighlight", "TextReview.TextHighlight"},
    {TextSquiggly, TextMarkup, 1, 1, red, "Squiggly", "ToolTextSquiggly", "TextReview.TextSquiggly"},
    {TextUnderline, TextMarkup, 1, 1, red, "Underline", "ToolTextUnderline", "TextReview.TextUnderline"},
    {TextStrikeout, TextMarkup, 1, 1, red, "Strikeout", "ToolTextStrikeout", "TextReview.TextStrikeout"},
    {TextReviewEraser, ToolKind::TextReview | Unique, 1, 0, red, "Remove", "ToolTextReviewRemove", "TextReview.Eraser"},
    {Pan, Unique, 0, 0, black, "Pan", "ToolPan", "Pan"},
    {Eraser, Sized, 0, 10, lightGray, "Eraser", "ToolEraser", "Eraser"},
    {LaserPen, Drawing, 0.4F, 2, red, "Laser Pointer", "ToolLaserPen", "LaserPen"},
    {ShapePolygon, Drawing, 1, 5, red, "Polygon", "ToolPolygon", "ShapePolygon"},
    {MeasureLinear, Drawing, 1, 1, red, "Linear", "ToolDistance", "MeasureLinear"},
    {MeasureAreaRectangle, Drawing, 1, 1, red, "Area Rectangle", "ToolAreaRectangle", "MeasureAreaRectangle"},
    {MeasureAreaPolygon, Drawing, 1, 1, red, "Area Polygon", "ToolAreaPolygon", "MeasureAreaPolygon"},
};

} // namespace

std::span<const ToolKind> ToolKind::all()
{
    return toolKinds;
}

const ToolKind* ToolKind::find(ToolType type)
{
    const auto* const found = std::ranges::find(toolKinds, type, &ToolKind::type);
    return found == std::end(toolKinds) ? nullptr : found;
}

bool ToolKind::has(ToolType type, Trait trait)
{
    const auto* const kind = find(type);
    return kind && kind->has(trait);
}
