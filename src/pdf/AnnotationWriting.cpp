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

// Returns the transformation from a record's appearance space to the page. It is needed because records store the
// points of lines and polygons in appearance space, but PDF files store them in page space.
Matrix2D placementOf(const IPdfAnnotation& record)
{
    const auto appearance = record.appearance();
    if (!appearance || appearance->bounds().isEmpty())
        return {};
    return appearance->matrix() * appearance->bounds().computeTransformation(record.bounds(), appearance->matrix());
}

void writeAnnotation(rudu::Annot& annotation, const IPdfAnnotation& record)
{
    setContents(annotation, record.contents());
    setRotation(annotation, record.rotation());
    if (!record.id().isEmpty())
        annotation.setUniqueId(record.id());
    // Only writes a date that has changed, because writing the same date again would replace the time zone that other
    // software stored with it.
    if (const auto date = record.dateCreated(); date && date != annotation.creationDate())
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

bool hasSameFormats(const NumberFormats& a, const NumberFormats& b)
{
    return std::ranges::equal(a, b, [](const auto& x, const auto& y) {
        return x->multiplier() == y->multiplier() && x->units() == y->units() && x->prefix() == y->prefix()
            && x->suffix() == y->suffix() && x->isPrefix() == y->isPrefix() && x->format() == y->format()
            && x->precision() == y->precision();
    });
}

bool isSameMeasure(const IPdfMeasure& a, const IPdfMeasure& b)
{
    return a.ratioLabel() == b.ratioLabel() && hasSameFormats(a.scaleX(), b.scaleX())
        && hasSameFormats(a.scaleY(), b.scaleY()) && hasSameFormats(a.distance(), b.distance())
        && hasSameFormats(a.area(), b.area()) && hasSameFormats(a.volume(), b.volume());
}

void writeShape(rudu::Annot& annotation, const IPdfShape& record)
{
    writeMarkup(annotation, record);
    annotation.setBorderWidth(record.strokeThickness());
    setStrokeColor(annotation, record.strokeColor());
    setFillColor(annotation, record.fillColor());
    annotation.setBorderEffectIntensity(record.borderEffectIntensity());
    annotation.setCloudy(record.isCloudy());
    // Only replaces a scale that has changed, because the new dictionary lacks entries that this program does not read,
    // such as the decimal separator (/RD) or geographic coordinates.
    const auto measure = record.measure();
    const auto present = getMeasure(annotation.obj(), "Measure");
    if (measure && !(present && isSameMeasure(*measure, *present)))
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

void writeTextMarkup(rudu::Annot& annotation, const IPdfTextReview& record)
{
    std::vector<TextQuad2D> quads;
    std::ranges::transform(record.regions(), std::back_inserter(quads), toFileOrder);
    annotation.setQuads(quads);
    writeMarkup(annotation, record);
    setStrokeColor(annotation, record.color());
    setFillColor(annotation, record.color());
}

void writeTextLineMarkup(rudu::Annot& annotation, const IPdfTextLineMark& record)
{
    writeTextMarkup(annotation, record);
    annotation.setBorderWidth(record.strokeThickness());
}

void writeFreeText(rudu::Annot& annotation, const IPdfFreeText& record)
{
    writeMarkup(annotation, record);
    setTextStyle(annotation, record.style());
}

PageRotation pageRotationOf(const IPdfAnnotation& record)
{
    const auto page = record.page();
    return page ? page->rotation() : PageRotation::None;
}

void writeNote(rudu::Annot& annotation, const IPdfNote& record)
{
    writeMarkup(annotation, record);
    annotation.setDisplayedBounds(record.bounds(), pageRotationOf(record));
}

// Sets the entries of a new text box that `updateAnnotation` does not change, because text boxes by other software have
// values of their own.
void prepareFreeText(rudu::Annot& annotation, const IPdfFreeText& record)
{
    annotation.setSubject(QStringLiteral("Text Box"));
    annotation.setBorderWidth(0);
    annotation.setColor(std::nullopt); // a color would fill the background of the box
    annotation.obj().put("Rotate", int(record.style().pageRotation)); // page rotation at which the text is upright
}

// Whether the record is a copy of a shape that other software created. Such a copy keeps the original appearance, so it
// must not be marked as created by this program.
bool isCopyOfExternalShape(const IPdfAnnotation& record)
{
    const auto appearance = std::dynamic_pointer_cast<const DataAppearance>(record.appearance());
    const auto source = appearance ? appearance->duplicatedAppearance() : nullptr;
    const auto original = source ? std::dynamic_pointer_cast<PdfRuduShapeBase>(source->annotation()) : nullptr;
    return original && !original->isCreatedByQuillmark();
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
    {PdfAnnotationType::TextHighlight, writeAs<IPdfTextReview, writeTextMarkup>},
    {PdfAnnotationType::TextUnderline, writeAs<IPdfTextLineMark, writeTextLineMarkup>},
    {PdfAnnotationType::TextStrikeout, writeAs<IPdfTextLineMark, writeTextLineMarkup>},
    {PdfAnnotationType::TextSquiggly, writeAs<IPdfTextLineMark, writeTextLineMarkup>},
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
    if (type == rudu::AnnotType::Stamp || !isCopyOfExternalShape(record))
        annotation.obj().put("Rotation", 0); // marks it as created by this program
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
    annotation.obj().erase("RC"); // rich text version of the old contents, which some viewers would still show
}

void RuduExtensions::setRotation(const rudu::Annot& annotation, Angle rotation)
{
    if (annotation.obj().find("Rotation")) // entry that only annotations by this program have
        annotation.obj().put("Rotation", -rotation.actual().degrees());
}

void RuduExtensions::setStrokeColor(rudu::Annot annotation, ColorComponents color)
{
    if (color.isTransparent()) {
        annotation.setColor(std::nullopt); // the opacity stays unchanged, because 0 would also hide the fill
        return;
    }
    // Stores the previous opacity for the fill, so that only the stroke changes. Without /FillOpacity, the fill also
    // has the opacity of the annotation.
    if (annotation.interiorColor() && !annotation.obj().find("FillOpacity"))
        annotation.obj().put("FillOpacity", annotation.opacity());
    annotation.setColor(toRudu(color));
    annotation.setOpacity(color.opacity());
}

void RuduExtensions::setTextStyle(rudu::Annot annotation, const TextStyle& style)
{
    const auto current = annotation.obj().find("DA") ? annotation.defaultAppearance() : std::nullopt;
    rudu::DefaultAppearance defaultAppearance;
    defaultAppearance.fill = defaultAppearance.stroke = toRudu(style.foreground);
    if (current && current->stroke != current->fill)
        defaultAppearance.stroke = current->stroke; // border color of a text box by other software
    defaultAppearance.fontSize = style.fontSize;
    annotation.setDefaultAppearance(defaultAppearance);
    annotation.obj().erase("DS"); // style sheet of other software, which would override this style
    annotation.setOpacity(style.foreground.opacity());
}
