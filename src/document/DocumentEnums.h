#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// Types, states and modes of the document interfaces. Their numbers must not change, because some are stored in
// settings and files.

// Types of annotations. `Path` is freehand ink, `Note` is a sticky note, and the widgets are form fields.
namespace PdfAnnotationTypes {
Q_NAMESPACE
QML_NAMED_ELEMENT(PdfAnnotationType)
enum class PdfAnnotationType {
    Unknown = 0,
    Rectangle = 1,
    Ellipse = 2,
    Line = 3,
    TextHighlight = 4,
    TextUnderline = 5,
    TextStrikeout = 6,
    TextSquiggly = 7,
    Polygon = 8,
    Path = 9,
    FreeText = 10,
    Note = 11,
    Link = 12,
    WidgetCheckBox = 13,
    WidgetTextBox = 14,
    WidgetComboBox = 15,
    WidgetRadioButton = 16,
    WidgetSignature = 17
};
Q_ENUM_NS(PdfAnnotationType)
} // namespace PdfAnnotationTypes
using PdfAnnotationTypes::PdfAnnotationType;

enum class PdfObjectType {
    Unknown = 0,
    Annotation = 1,
    Viewport = 2,
    Text = 3,
    Appearance = 4,
    Image = 5,
    Measure = 6,
    NumberFormat = 7,
    Bookmark = 8
};

enum class PdfObjectState {
    New = 0, // describes an element that was not added to a document
    Attached = 1, // part of an open document
    Detached = 2 // removed from its page, but can be added again
};

// The levels of a page's text tree, from the page down to one character.
enum class TextElementType { Page = 0, Flow = 1, Paragraph = 2, Line = 3, Word = 4, Character = 5, None = 6 };

namespace DocLayoutModes {
Q_NAMESPACE
QML_NAMED_ELEMENT(DocLayoutMode)
enum class DocLayoutMode {
    Single = 1,
    SingleContinuous = 2,
    Double = 3,
    DoubleContinuous = 4,
    Cover = 5,
    CoverContinuous = 6
};
Q_ENUM_NS(DocLayoutMode)
} // namespace DocLayoutModes
using DocLayoutModes::DocLayoutMode;

namespace PageFitModes {
Q_NAMESPACE
QML_NAMED_ELEMENT(PageFitMode)
enum class PageFitMode {
    FitPage = 0,
    FitWidth = 1,
    Zoom = 2, // a given zoom factor
    FitHeight = 3,
    FitAll = 4
};
Q_ENUM_NS(PageFitMode)
} // namespace PageFitModes
using PageFitModes::PageFitMode;

// The paper patterns that are drawn over a page or into a new one. To add a pattern, extend this enumeration, then
// `createGraphic` in `DocumentExtensions.cpp`, the names in `TranslationController.cpp`, the icons in `PaperNames.cpp`
// and `IconMap.qml`, and the menus in `IMain::pageGridModes`. `PaperPatterns.cpp` generates the lines.
namespace PageOverlayModes {
Q_NAMESPACE
QML_NAMED_ELEMENT(PageOverlayMode)
enum class PageOverlayMode {
    None = 0,
    Notebook = 1,
    GreggRuled = 2,
    PitmanRuled = 3,
    GridLightBlueOneEighthInch = 4,
    GridLightBlueOneQuarterInch = 5,
    GridLightBlueOneHalfCentimeter = 6,
    GridLightBlueOneCentimeter = 7,
    GridEngineering = 8,
    IsometricLightBlueOneHalfInch = 9,
    IsometricLightBlueOneCentimeter = 10
};
Q_ENUM_NS(PageOverlayMode)
} // namespace PageOverlayModes
using PageOverlayModes::PageOverlayMode;

enum class DocStructureAction { Add = 0, Delete = 1, Duplicate = 2, Reorder = 3, Rotate = 4 };

enum class PageElementAction { Add = 0, Remove = 1, Update = 2, Flatten = 3 };

namespace MeasureTypes {
Q_NAMESPACE
QML_NAMED_ELEMENT(MeasureType)
enum class MeasureType { Distance = 0, Area = 1, Volume = 2 };
Q_ENUM_NS(MeasureType)
} // namespace MeasureTypes
using MeasureTypes::MeasureType;

enum class NumberFormatType { Decimal = 0, Fraction = 1, Round = 2, Truncate = 3 };

// Where inserted pages go relative to a chosen page.
namespace BeforeOrAfters {
Q_NAMESPACE
QML_NAMED_ELEMENT(BeforeOrAfter)
enum class BeforeOrAfter { After = 1, Before = 2 };
Q_ENUM_NS(BeforeOrAfter)
} // namespace BeforeOrAfters
using BeforeOrAfters::BeforeOrAfter;
