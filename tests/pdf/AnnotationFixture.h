#pragma once

#include "PdfFixture.h"

#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <document/SearchQueries.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduPage.h>
#include <support/FakeCanvas.h>
#include <support/Printing.h>
#include <support/Qpdf.h>

using AnnotationPtr = std::shared_ptr<IPdfAnnotation>;

// Returns all properties of an annotation, with its points in page coordinates.
inline std::string describe(const IPdfAnnotation& annotation)
{
    std::ostringstream text;
    const auto point = [&](const Point2D& p) {
        text << ' ' << std::lround(p.x * 10) / 10.0 << ',' << std::lround(p.y * 10) / 10.0;
    };
    const auto drawing = annotation.appearance();
    const Matrix2D toPage =
        drawing ? drawing->computeAppearanceSpaceToAnnotSpaceTransform().value_or(Matrix2D()) : Matrix2D();

    text << "type " << int(annotation.type()) << " id " << annotation.id().toStdString() << " '"
         << annotation.contents().toStdString() << "' bounds";
    point(annotation.bounds().bottomLeft());
    point(annotation.bounds().topRight());
    if (const auto* const markup = dynamic_cast<const IPdfMarkup*>(&annotation))
        text << " by " << markup->author().toStdString() << " opacity " << std::lround(markup->opacity() * 100);
    if (const auto* const shape = dynamic_cast<const IPdfShape*>(&annotation))
        text << " stroke " << std::lround(shape->strokeThickness() * 100) << ' '
             << shape->strokeColor().hexArgb().toStdString() << " fill " << shape->fillColor().hexArgb().toStdString()
             << " cloud " << shape->isCloudy() << shape->borderEffectIntensity();
    if (const auto* const line = dynamic_cast<const IPdfLine*>(&annotation)) {
        text << " ends " << int(line->startStyle()) << int(line->endStyle());
        point(line->line().point1.transform(toPage));
        point(line->line().point2.transform(toPage));
    }
    if (const auto* const polygon = dynamic_cast<const IPdfPolygon*>(&annotation))
        std::ranges::for_each(polygon->shape().transform(toPage).points(), point);
    if (const auto* const ink = dynamic_cast<const IPdfPath*>(&annotation))
        for (const PathFigure2D& figure : ink->inkPaths().figures)
            std::ranges::for_each(figure.getVertices(), point);
    if (const auto* const freeText = dynamic_cast<const IPdfFreeText*>(&annotation))
        text << " font " << freeText->fontSize() << ' ' << freeText->foreground().hexArgb().toStdString();
    if (const auto* const mark = dynamic_cast<const IPdfTextReview*>(&annotation)) {
        text << ' ' << mark->color().hexArgb().toStdString();
        for (const TextQuad2D& region : mark->regions())
            std::ranges::for_each(region.points(), point);
    }
    return text.str();
}

// Provides a document with two pages, and annotations that can be added to the first one.
class AnnotationTest : public PdfTest {
protected:
    std::shared_ptr<IPdfPage> page(quint32 number = 1) const { return _document->getPage(number); }
    std::vector<AnnotationPtr> annotations(quint32 pageNumber = 1) const
    {
        return page(pageNumber)->searchAnnotations({});
    }
    AnnotationPtr add(const AnnotationPtr& record) const
    {
        return std::dynamic_pointer_cast<IPdfAnnotation>(_document->addElements({record}).front());
    }
    // Returns the appearance stream in the file. Tests compare it with an earlier one to detect whether the appearance
    // was regenerated.
    static rudu::Obj drawingOf(const AnnotationPtr& annotation)
    {
        return std::dynamic_pointer_cast<PdfRuduAnnotationBase>(annotation)->ruduAnnotation().appearance();
    }
    static rudu::Obj entriesOf(const AnnotationPtr& annotation)
    {
        return std::dynamic_pointer_cast<PdfRuduAnnotationBase>(annotation)->ruduObject();
    }
    // Saves and reopens the document, and returns the annotations of the page. Also validates the file.
    std::vector<AnnotationPtr> reopenedAnnotations()
    {
        const QByteArray saved = _document->ruduDocument()->saveToBuffer();
        qpdf::expectValid(saved);
        _reopened = PdfRuduDocument::create(rudu::PDFDoc::open(saved));
        return _reopened->getPage(1)->searchAnnotations({});
    }

    template <class T> std::shared_ptr<T> shape(std::shared_ptr<T> record) const
    {
        record->setPage(page());
        record->setStrokeThickness(4);
        record->setStrokeColor(ColorComponents(200, 10, 20, 128));
        record->setOpacity(128 / 255.0); // the opacity of a shape is that of its stroke
        record->setFillColor(ColorComponents(1, 2, 3, 64));
        return record;
    }
    std::shared_ptr<DataRectangle> rectangle(const Rectangle2D& bounds = {100, 100, 200, 150}) const
    {
        return DataRectangle::createNew(page(), bounds, 4, ColorPalette::red, 0);
    }
    std::shared_ptr<DataLine> line(std::shared_ptr<const IPdfMeasure> measure = nullptr) const
    {
        return DataLine::createNew(page(), {100, 500, 172, 500}, LineEndStyle::ArrowOpen,
            LineEndStyle::ArrowClosedReversed, 2, ColorPalette::blue, 0, std::move(measure));
    }
    std::shared_ptr<DataPath> ink() const
    {
        auto record = shape(std::make_shared<DataPath>());
        PathGeometry2D strokes(PathFigure2D::createAsLines(std::array<Point2D, 3>{{{10, 10}, {30, 60}, {50, 20}}}));
        strokes.figures.push_back(PathFigure2D::createLine({70, 10, 90, 40}));
        record->setInkPaths(strokes);
        record->setFillColor(0);
        // Like the ink of a pen: an outline that gets wider with the pressure.
        Path2D outline(PathGeometry2D(PathFigure2D::createPolygon(Polygon2D({{10, 10}, {90, 12}, {90, 60}}), true)));
        outline.fill = record->strokeColor();
        record->setAppearance(std::make_shared<DataAppearance>(Rectangle2D(10, 10, 90, 60), outline));
        record->setBounds({10, 10, 90, 60});
        return record;
    }
    template <class T> std::shared_ptr<T> mark() const
    {
        auto record = std::make_shared<T>();
        record->setPage(page());
        record->setColor(ColorPalette::yellow);
        record->setRegions({Rectangle2D(100, 700, 300, 712).toQuadrilateral(),
            Rectangle2D(100, 680, 300, 692).toQuadrilateral(), Rectangle2D(100, 660, 200, 672).toQuadrilateral()});
        record->setStrokeThickness(2);
        return record;
    }
    // Returns one annotation of each type that the program can create.
    std::vector<AnnotationPtr> everyKind() const
    {
        const auto ellipse = shape(std::make_shared<DataEllipse>());
        ellipse->setBounds({250, 100, 300, 180});
        const auto cloud = DataRectangle::createCloudFromLineDrag({400, 100, 500, 200}, 2, ColorPalette::green, 0);
        cloud->setPage(page());
        const auto note = std::make_shared<DataNote>();
        note->setPage(page());
        note->setBounds({500, 700, 524, 724});
        note->setContents(QStringLiteral("Süße Notiz 𝄞"));
        note->setAuthor(QStringLiteral("Zoë"));
        return {rectangle(), cloud, ellipse, line(),
            DataPolygon::createNew(page(), Polygon2D({{300, 300}, {400, 300}, {350, 380}}), 3, ColorPalette::red,
                ColorComponents(0, 255, 0, 51)),
            ink(), mark<DataTextHighlight>(), mark<DataTextUnderline>(), mark<DataTextStrikeout>(),
            mark<DataTextSquiggly>(),
            DataFreeText::createNew(page(), QStringLiteral("Hello"), {300, 500, 400, 540}, 14, ColorPalette::blue),
            note};
    }

    std::shared_ptr<PdfRuduDocument> _document = documentWithPages(2);

private:
    std::shared_ptr<PdfRuduDocument> _reopened;
};
