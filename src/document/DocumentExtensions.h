#pragma once

#include <document/IPdfDocForView.h>
#include <document/IPdfMeasure.h>
#include <geometry/IVectorGraphic.h>
#include <geometry/Length.h>
#include <geometry/PaperSize.h>
#include <services/FilePropertiesImage.h>

// Small decisions that many rooms share.

// These answer false for a number that is no kind at all, …
bool isShape(PdfAnnotationType type);
bool isMarkup(PdfAnnotationType type);
bool isTextReview(PdfAnnotationType type);
bool isWidget(PdfAnnotationType type);
// … and these refuse it.
bool canBeFlattened(PdfAnnotationType type);
bool canBeCopied(PdfAnnotationType type);
bool canHaveComments(PdfAnnotationType type);
bool hasVertices(PdfAnnotationType type);

bool isContinuous(DocLayoutMode mode);
bool isSinglePage(DocLayoutMode mode);
bool isDoublePage(DocLayoutMode mode);
bool isCoverPage(DocLayoutMode mode);
// The conversions keep what they do not name: `asDoublePage` of a continuous mode is continuous.
DocLayoutMode asSinglePage(DocLayoutMode mode);
DocLayoutMode asDoublePage(DocLayoutMode mode);
DocLayoutMode asCoverPage(DocLayoutMode mode);
DocLayoutMode asContinuous(DocLayoutMode mode);
DocLayoutMode asNonContinuous(DocLayoutMode mode);

PaperSize shownSize(const IPdfPage& page); // as it is read: cropped and turned
Matrix2D turnBetween(const IPdfPage& from, const IPdfPage& to); // of what looks the same on both
// The corner of a view that has that place of the page at its upper edge, also on a turned page.
Point2D cornerLevelWith(const Rectangle2D& place, const IPdfPage& page);
std::vector<quint32> pagesWithoutAnnotations(IPdfDocForView& document); // their numbers
Angle turnOf(PhotoOrientation orientation); // that a camera's picture needs to be seen upright

// The pattern over that area, or over a whole page; null for `None`.
std::unique_ptr<IVectorGraphic> createGraphic(PageOverlayMode mode, const Rectangle2D& bounds);
std::unique_ptr<IVectorGraphic> createGraphic(PageOverlayMode mode, const PaperSize& size);

// Appends what separates a text element of that level from the next one. A word broken at a hyphen is joined.
void pad(QString& text, TextElementType previousType);

NumberFormats getRelevantList(const IPdfMeasure& measure, MeasureType type);
// How many points of the page, and which length on it, one world unit spans.
double postScriptPointsPerUnit(const IPdfMeasure& measure);
Length lengthPerUnit(const IPdfMeasure& measure);
// The label of a measured length, in the user's number format; empty when the measure cannot tell. An area comes as its
// square points, taken for a length in points.
QString convert(const IPdfMeasure& measure, Length length, MeasureType type);
