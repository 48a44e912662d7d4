#include <pdf/AnnotationWriting.h>

#include <document/DataAppearance.h>
#include <document/IPdfPage.h>
#include <pdf/MeasureWriting.h>
#include <pdf/PdfRuduShapes.h>
#include <pdf/RuduExtensions.h>

#include <algorithm>

namespace {

using namespace RuduExtensions;

void setFillColor(rudu::Annot& annotation, ColorComponents color)
{
    annotation.setInteriorColor(color.isTransparent() ? std::nullopt : std::optional(toRudu(color)));
    annotation.obj().put("FillOpacity", double(color.opacity()));
}

// From the space of a record's drawing, which its points are told in, to the page.
Matrix2D placementOf(const IPdfAnnotation& record)
{
    const auto drawing = record.appearance();
    if (!drawing || drawing->bounds().isEmpty())
        return {};
    return drawing->matrix() * drawing->bounds().computeTransformation(record.bounds(), drawing->matrix());
}

void writeAnnotation(rudu::Annot& annotation, const IPdfAnnotation& record)
{
    setContents(annotation, record.contents());
    setRotation(annotation, record.rotation());
    if (!record.id().isEmpty())
        annotation.setUniqueId(record.id());
    if (const auto date = record.dateCreated(); date && date != annotation.creationDate()) // others name their zone
        annotation.setCreationDate(*date);
    annotation.setModificationDate(record.dateModified().value_or(QDateTime::currentDateTimeUtc()));
    annotation.setBounds(record.bounds());
}

void writeMarkup(rudu::Annot& annotation, const IPdfMarkup& record)
{
    annotation.setOpacity(record.opacity());
    annotation.setTitle(record.author());
    writeAnnotation(annotation, record);
}

void writeShape(rudu::Annot& annotation, const IPdfShape& record)
{
    writeMarkup(annotation, record);
    annotation.setBorderWidth(record.strokeThickness());
    setStrokeColor(annotation, record.strokeColor());
    setFillColor(annotation, record.fillColor());
    annotation.setBorderEffectIntensity(record.borderEffectIntensity());
    annotation.setCloudy(record.isCloudy());
    if (const auto measure = record.measure())
        write(annotation.obj().put("Measure", rudu::NewDict()), *measure);
}

void writeLine(rudu::Annot& annotation, const IPdfLine& record)
{
    annotation.setEndings(toRudu(record.startStyle()), toRudu(record.endStyle()));
    annotation.setLine(record.line().transform(placementOf(record)));
    writeShape(annotation, record);
}

void writePolygon(rudu::Annot& annotation, const IPdfPolygon& record)
{
    annotation.setVertices(record.shape().transform(placementOf(record)).points());
    writeShape(annotation, record);
}

void writeInk(rudu::Annot& annotation, const IPdfPath& record)
{
    std::vector<std::vector<Point2D>> strokes;
    for (const PathFigure2D& figure : record.inkPaths().figures)
        strokes.push_back(figure.getVertices());
    annotation.setInkStrokes(strokes);
    writeShape(annotation, record);
}

void writeTextMark(rudu::Annot& annotation, const IPdfTextReview& record)
{
    std::vector<TextQuad2D> quads;
    std::ranges::transform(record.regions(), std::back_inserter(quads), toFileOrder);
    annotation.setQuads(quads);
    writeMarkup(annotation, record);
    setStrokeColor(annotation, record.color());
    setFillColor(annotation, record.color());
}

void writeLineMark(rudu::Annot& annotation, const IPdfTextLineMark& record)
{
    writeTextMark(annotation, record);
    annotation.setBorderWidth(record.strokeThickness());
}

void writeFreeText(rudu::Annot& annotation, const IPdfFreeText& record)
{
    writeMarkup(annotation, record);
    setTextStyle(annotation, record.style());
}

PageRotation turnOfPage(const IPdfAnnotation& record)
{
    const auto page = record.page();
    return page ? page->rotation() : PageRotation::None;
}

void writeNote(rudu::Annot& annotation, const IPdfNote& record)
{
    writeMarkup(annotation, record);
    annotation.setShownBounds(record.bounds(), turnOfPage(record));
}

// What other programs may have given to theirs, and what stays as it is from then on.
void prepareFreeText(rudu::Annot& annotation, const IPdfFreeText& record)
{
    annotation.setSubject(QStringLiteral("Text Box"));
    annotation.setBorderWidth(0);
    annotation.setColor(std::nullopt); // it would fill the box
    annotation.obj().put("Rotate", int(record.style().turn)); // upright now, however the page is turned later
}

// A copy of another program's shape keeps its drawing, and counts as that program's, too.
bool copiesForeignShape(const IPdfAnnotation& record)
{
    const auto drawing = std::dynamic_pointer_cast<const DataAppearance>(record.appearance());
    const auto source = drawing ? drawing->wholeSource() : nullptr;
    const auto original = source ? std::dynamic_pointer_cast<PdfRuduShapeBase>(source->annotation()) : nullptr;
    return original && !original->isOurs();
}

template <class T, void (*write)(rudu::Annot&, const T&)>
void writeAs(rudu::Annot& annotation, const IPdfAnnotation& record)
{
    write(annotation, dynamic_cast<const T&>(record));
}

struct Kind {
    PdfAnnotationType type;
    void (*write)(rudu::Annot&, const IPdfAnnotation&);
};

constexpr Kind kinds[] = {
    {PdfAnnotationType::Rectangle, writeAs<IPdfShape, writeShape>},
    {PdfAnnotationType::Ellipse, writeAs<IPdfShape, writeShape>},
    {PdfAnnotationType::Line, writeAs<IPdfLine, writeLine>},
    {PdfAnnotationType::TextHighlight, writeAs<IPdfTextReview, writeTextMark>},
    {PdfAnnotationType::TextUnderline, writeAs<IPdfTextLineMark, writeLineMark>},
    {PdfAnnotationType::TextStrikeout, writeAs<IPdfTextLineMark, writeLineMark>},
    {PdfAnnotationType::TextSquiggly, writeAs<IPdfTextLineMark, writeLineMark>},
    {PdfAnnotationType::Polygon, writeAs<IPdfPolygon, writePolygon>},
    {PdfAnnotationType::Path, writeAs<IPdfPath, writeInk>},
    {PdfAnnotationType::FreeText, writeAs<IPdfFreeText, writeFreeText>},
    {PdfAnnotationType::Note, writeAs<IPdfNote, writeNote>},
};

const Kind& kindOf(const IPdfAnnotation& record)
{
    const auto* const kind = std::ranges::find(kinds, record.type(), &Kind::type);
    if (kind == std::end(kinds))
        throw InvalidOperationError(QStringLiteral("The associated annotation is not supported."));
    return *kind;
}

} // namespace

rudu::Annot RuduExtensions::createAnnotation(rudu::PDFDoc& document, const IPdfAnnotation& record)
{
    const Kind& kind = kindOf(record);
    const rudu::AnnotType type = PdfRuduAnnotationBase::ruduTypeOf(record);
    rudu::Annot annotation = document.createAnnot(type, record.bounds());
    if (type == rudu::AnnotType::Stamp || !copiesForeignShape(record))
        annotation.obj().put("Rotation", 0); // tells that it was made here
    kind.write(annotation, record);
    annotation.refreshNoteAppearance();
    if (const auto* const text = dynamic_cast<const IPdfFreeText*>(&record))
        prepareFreeText(annotation, *text);
    return annotation;
}

void RuduExtensions::updateAnnotation(rudu::Annot annotation, const IPdfAnnotation& record)
{
    kindOf(record).write(annotation, record);
}

void RuduExtensions::setContents(rudu::Annot annotation, const QString& contents)
{
    if (annotation.contents() == contents)
        return;
    annotation.setContents(contents);
    annotation.obj().erase("RC"); // the same text with its fonts, which some readers would go on showing
}

void RuduExtensions::setRotation(const rudu::Annot& annotation, Angle rotation)
{
    if (annotation.obj().find("Rotation")) // those of other programs never get one
        annotation.obj().put("Rotation", -rotation.actual().degrees());
}

void RuduExtensions::setStrokeColor(rudu::Annot annotation, ColorComponents color)
{
    if (color.isTransparent()) {
        annotation.setColor(std::nullopt); // the opacity is the whole annotation's: zero would hide the rest of it, too
        return;
    }
    // Without one of its own the fill had this opacity, too, and keeps it.
    if (annotation.interiorColor() && !annotation.obj().find("FillOpacity"))
        annotation.obj().put("FillOpacity", annotation.opacity());
    annotation.setColor(toRudu(color));
    annotation.setOpacity(color.opacity());
}

void RuduExtensions::setTextStyle(rudu::Annot annotation, const TextStyle& style)
{
    const auto present = annotation.obj().find("DA") ? annotation.defaultAppearance() : std::nullopt;
    rudu::DefaultAppearance look;
    look.fill = look.stroke = toRudu(style.foreground);
    if (present && present->stroke != present->fill)
        look.stroke = present->stroke; // the border of another program's box
    look.fontSize = style.fontSize;
    annotation.setDefaultAppearance(look);
    annotation.obj().erase("DS"); // another program's style sheet, which goes before this style
    annotation.setOpacity(style.foreground.opacity());
}
