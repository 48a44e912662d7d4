#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// Tool types. Files contain these numbers, so they must not change. See `ToolKind` for the properties of each type.
namespace ToolTypes {
Q_NAMESPACE
QML_NAMED_ELEMENT(ToolType)
enum class ToolType {
    Signature = 0,
    TextInsert = 1,
    Pen1 = 2,
    Pen2 = 3,
    Pan = 4,
    Eraser = 5,
    Undo = 8,
    Redo = 9,
    ShapeArrow = 10,
    ShapeEllipse = 11,
    ShapeLine = 12,
    ShapeRectangle = 14,
    ImageInsertFromCamera = 15,
    ImageInsertFromFile = 16,
    TextSelect = 17,
    GroupSelect = 18,
    NoteInsert = 19,
    SoundInsert = 20,
    Bookmark = 21,
    TextHighlight = 22,
    TextReviewEraser = 23,
    TextSquiggly = 24,
    TextUnderline = 25,
    TextStrikeout = 26,
    LaserPen = 45,
    LineSelect = 46,
    ShapePolygon = 47,
    ShapeRectangleCloud = 53,
    MeasureCalibration = 54,
    MeasureLinear = 55,
    MeasureAreaRectangle = 56,
    MeasureAreaPolygon = 57
};
Q_ENUM_NS(ToolType)
} // namespace ToolTypes
using ToolTypes::ToolType;
