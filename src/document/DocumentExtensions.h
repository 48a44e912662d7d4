#pragma once

#include <document/IPdfDocForView.h>
#include <document/IPdfMeasure.h>
#include <geometry/IVectorGraphic.h>
#include <geometry/Length.h>
#include <geometry/PaperSize.h>
#include <services/FilePropertiesImage.h>

// These return false for values outside the enumeration.
bool isShape(PdfAnnotationType type);
bool isMarkup(PdfAnnotationType type);
bool isTextReview(PdfAnnotationType type);
bool isWidget(PdfAnnotationType type);
// These throw for values outside the enumeration.
bool canBeFlattened(PdfAnnotationType type);
bool canBeCopied(PdfAnnotationType type);
bool canHaveComments(PdfAnnotationType type);
bool hasVertices(PdfAnnotationType type);

bool isContinuous(DocLayoutMode mode);
bool isSinglePage(DocLayoutMode mode);
bool isDoublePage(DocLayoutMode mode);
bool isCoverPage(DocLayoutMode mode);
// These conversions change only one property of the mode: `asDoublePage` of a continuous mode is still continuous.
DocLayoutMode asSinglePage(DocLayoutMode mode);
DocLayoutMode asDoublePage(DocLayoutMode mode);
DocLayoutMode asCoverPage(DocLayoutMode mode);
DocLayoutMode asContinuous(DocLayoutMode mode);
DocLayoutMode asNonContinuous(DocLayoutMode mode);

PaperSize displayedSize(const IPdfPage& page); // size as displayed: cropped and rotated
// Returns the rotation for an element that moves to another page, so that it looks the same on both pages.
Matrix2D rotationBetween(const IPdfPage& from, const IPdfPage& to);
// Returns the point at the left edge of the displayed page that is level with the top of `area`. If a view scrolls
// this point to its top left corner, `area` is at the top. Takes the page's rotation into account.
Point2D scrollTargetFor(const Rectangle2D& area, const IPdfPage& page);
std::vector<quint32> pagesWithoutAnnotations(IPdfDocForView& document); // page numbers; ignores links
Angle rotationOf(PhotoOrientation orientation); // makes a photo upright; 0 for mirrored ones

// Return the pattern for an area or for a whole page; null for `None`.
std::unique_ptr<IVectorGraphic> createGraphic(PageOverlayMode mode, const Rectangle2D& bounds);
std::unique_ptr<IVectorGraphic> createGraphic(PageOverlayMode mode, const PaperSize& size);

// Appends the separator between a text element of this type and the next one: line breaks or a space. If a line ends
// with a hyphenated word, removes the hyphen instead.
void pad(QString& text, TextElementType previousType, QStringView nextText);

NumberFormats getRelevantList(const IPdfMeasure& measure, MeasureType type);
// Return the size on the page of one real-world unit of this measure, such as a meter of a floor plan.
double postScriptPointsPerUnit(const IPdfMeasure& measure);
Length lengthPerUnit(const IPdfMeasure& measure);
// Returns the label of a measurement in the user's number format, or an empty string if the measure lacks the scale or
// the formats for it. For an area, pass its number of square points as a length in points.
QString convert(const IPdfMeasure& measure, Length length, MeasureType type);
