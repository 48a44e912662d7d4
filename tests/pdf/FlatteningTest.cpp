#include "PdfFixture.h"

#include <document/ElementChangeArgs.h>
#include <document/SearchQueries.h>
#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <engine/TextSearch.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduPage.h>
#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/Widgets.h>

namespace {

using rudu::AnnotType;

class FlatteningTest : public PdfTest {
protected:
    // Adds an annotation that is drawn as a filled box in the center of its bounds.
    static rudu::Annot add(rudu::PDFDoc& engine, int pageNumber, AnnotType type, const Rectangle2D& bounds)
    {
        rudu::Annot annotation = engine.createAnnot(type, bounds);
        rudu::Element box =
            rudu::ElementBuilder(engine).createPath(PathGeometry2D(PathFigure2D::createRectangle({3, 3, 7, 7}, true)));
        box.isFilled = true;
        box.state.fillColor = {1, 0, 0.5};
        box.state.fillOpacity = 0.5;
        rudu::ElementWriter writer(engine);
        writer.write(box);
        annotation.setDefaultAppearance({}); // required for free text
        if (type == AnnotType::Ink)
            annotation.setInkStrokes({{bounds.bottomLeft(), bounds.topRight()}});
        annotation.setAppearance(writer.finishForm({0, 0, 10, 10}, Matrix2D::createRotation(Angle(0.3))));
        if (type == AnnotType::Ink)
            annotation.appearance().erase("Subtype"); // some programs omit it
        engine.page(pageNumber).appendAnnot(annotation);
        return annotation;
    }

    // Creates a document with a note, a free text, an ink annotation and a filled-in text field.
    std::shared_ptr<PdfRuduDocument> markedDocument() const
    {
        const auto engine = rudu::PDFDoc::open(numberedPdf(2));
        add(*engine, 1, AnnotType::Text, {50, 700, 70, 720});
        add(*engine, 1, AnnotType::FreeText, {100, 600, 200, 650});
        add(*engine, 1, AnnotType::Ink, {150, 620, 400, 700});
        addWidget(*engine, 1, {100, 400, 300, 430}, "Tx", QStringLiteral("name"));
        rudu::Field field = engine->fields().front();
        field.setText(QStringLiteral("Jane"));
        field.refreshAppearance();
        return open(QStringLiteral("marked.pdf"), engine->saveToBuffer());
    }

    static std::vector<AnnotType> kindsOn(PdfRuduDocument& document, int pageNumber)
    {
        std::vector<AnnotType> kinds;
        for (const rudu::Annot& annotation : document.lockEngine()->page(pageNumber).annots())
            kinds.push_back(annotation.type());
        return kinds;
    }
};

TEST_F(FlatteningTest, flattenedAnnotationsLookTheSameInOtherViewers)
{
    const struct {
        bool includeForms;
        std::vector<AnnotType> left;
    } cases[] = {{false, {AnnotType::Text, AnnotType::Widget}}, {true, {AnnotType::Text}}};
    for (const auto& row : cases) {
        const auto document = markedDocument();
        const QByteArray before = document->ruduDocument()->saveToBuffer();
        const auto page = document->getPage(1);
        const auto annotations = page->searchAnnotations({});
        std::vector<std::shared_ptr<IPdfElement>> announced;
        const auto subscription = page->annotationsChanged.subscribe([&](const auto&, const ElementChangeArgs& args) {
            EXPECT_EQ(args.action(), PageElementAction::Flatten);
            announced = args.elements();
        });
        document->flattenAnnotations({1, 2}, row.includeForms);

        EXPECT_EQ(kindsOn(*document, 1), row.left);
        EXPECT_EQ(announced.size(), 4 - row.left.size());
        const auto left = page->searchAnnotations({});
        ASSERT_EQ(left.size(), row.left.size());
        EXPECT_EQ(left[0], annotations[0]);
        if (!row.includeForms) {
            EXPECT_EQ(left[1], annotations[3]);
            EXPECT_EQ(left[1]->index(), 1);
        }
        EXPECT_EQ(document->ruduDocument()->fields().empty(), row.includeForms);
        const QByteArray after = document->ruduDocument()->saveToBuffer();
        qpdf::expectValid(after);
        EXPECT_LE(poppler::difference(before, after), 2);
    }
}

TEST_F(FlatteningTest, inkWithoutAnAppearanceStaysVisible)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    rudu::Annot ink = engine->createAnnot(AnnotType::Ink, {100, 100, 300, 300});
    ink.setInkStrokes({{{110, 110}, {290, 290}}});
    ink.setBorderWidth(5);
    ink.setColor(rudu::Color());
    engine->page(1).appendAnnot(ink);
    const auto document = open(QStringLiteral("a.pdf"), engine->saveToBuffer());
    document->flattenAnnotations({1}, false);
    EXPECT_TRUE(kindsOn(*document, 1).empty());
    EXPECT_LT(qGreen(poppler::draw(document->ruduDocument()->saveToBuffer()).pixel(200, 600)), 50);
}

TEST_F(FlatteningTest, freeTextWithoutAnAppearanceKeepsItsCharacters)
{
    constexpr const char* withByteOrderMark = "\xEF\xBB\xBFשלום"; // as in text that was copied from web pages
    for (const char* const letters : {"Zażółć gęślą jaźń", "مرحبا", withByteOrderMark, "plain"}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        rudu::Annot text = engine->createAnnot(AnnotType::FreeText, {100, 100, 400, 150});
        text.setContents(QString::fromUtf8(letters));
        text.obj().put("DA", QByteArray("0 g /Helv 20 Tf"));
        engine->page(1).appendAnnot(text);
        const auto document = open(QStringLiteral("a.pdf"), engine->saveToBuffer());
        document->flattenAnnotations({1}, false);
        EXPECT_EQ(poppler::text(document->ruduDocument()->saveToBuffer()), QString::fromUtf8(letters));
    }
}

// The appearance of a free text consists of paths, which cannot be searched or copied. Flattening therefore adds
// invisible text to the page.
TEST_F(FlatteningTest, flattenedTextIsFoundAtItsPosition)
{
    for (const int degrees : {0, 90, 270}) {
        const auto engine = rudu::PDFDoc::open(numberedPdf(1));
        for (const QString& words : {QStringLiteral("Größe हिन्दी"), QStringLiteral("\nשלום")}) {
            rudu::Annot text = engine->createAnnot(AnnotType::FreeText, {100, 100, 400, 400});
            text.setContents(words);
            text.obj().put("DA", QByteArray("0 g /Helv 20 Tf"));
            text.obj().put("Rotate", degrees);
            rudu::Obj shapes = engine->createStream("100 100 9 9 re f");
            shapes.put("BBox", text.bounds());
            text.setAppearance(shapes);
            engine->page(1).appendAnnot(text);
        }
        const auto document = open(QStringLiteral("a.pdf"), engine->saveToBuffer());
        const QByteArray before = document->ruduDocument()->saveToBuffer();
        document->flattenAnnotations({1}, false);
        const QByteArray after = document->ruduDocument()->saveToBuffer();
        EXPECT_LE(poppler::difference(before, after), 2);
        const auto startOf = [&](const QString& word) {
            rudu::TextSearch search(*document->ruduDocument(), word, false, false);
            const bool isFound = search.run() == rudu::TextSearch::Result::Found;
            return isFound ? search.hit().quads.front().point1 : Point2D();
        };
        const Point2D left = degrees == 0 ? Point2D(100, 400) : degrees == 90 ? Point2D(100, 100) : Point2D(400, 400);
        const Point2D right = degrees == 0 ? Point2D(400, 400) : degrees == 90 ? Point2D(100, 400) : Point2D(400, 100);
        EXPECT_LT((startOf(QStringLiteral("größe")) - left).length(), 30) << degrees;
        EXPECT_LT((startOf(QStringLiteral("שלום")) - right).length(), 50) << degrees; // on the second line
        rudu::TextSearch hindi(*document->ruduDocument(), QStringLiteral("हिन्दी"), false, false);
        EXPECT_EQ(hindi.run(), rudu::TextSearch::Result::Found); // although a vowel is drawn before its consonant
    }
}

TEST_F(FlatteningTest, hiddenAnnotationsLinksAndAttachedFilesAreNotFlattened)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(1));
    add(*engine, 1, AnnotType::Square, {10, 10, 50, 50}).obj().put("F", 2);
    add(*engine, 1, AnnotType::Link, {10, 110, 50, 150});
    add(*engine, 1, AnnotType::FileAttachment, {10, 210, 50, 250});
    rudu::Annot marked = add(*engine, 1, AnnotType::Highlight, {10, 310, 50, 350});
    marked.obj().put("Popup", add(*engine, 1, AnnotType::Popup, {10, 410, 50, 450}).obj());
    const auto document = open(QStringLiteral("a.pdf"), engine->saveToBuffer());
    document->flattenAnnotations({1}, true);
    EXPECT_EQ(kindsOn(*document, 1), (std::vector{AnnotType::Square, AnnotType::Link, AnnotType::FileAttachment}));
    EXPECT_EQ(document->getPage(1)->searchAnnotations({}).size(), 3);
}

TEST_F(FlatteningTest, aWrongPageNumberChangesNothing)
{
    const auto document = markedDocument();
    EXPECT_THROW(document->flattenAnnotations({1, 3}, true), Error);
    EXPECT_EQ(kindsOn(*document, 1).size(), 4);
}

TEST_F(FlatteningTest, notesAreOnlyFlattenedOnRequest)
{
    const auto document = markedDocument();
    const auto annotations = document->getPage(1)->searchAnnotations({});
    document->flattenAnnotations({annotations[0], annotations[2], annotations[0]});
    EXPECT_EQ(kindsOn(*document, 1), (std::vector{AnnotType::FreeText, AnnotType::Widget}));
    EXPECT_THROW(document->flattenAnnotations({annotations[0]}), Error);
}

TEST_F(FlatteningTest, clearedAnnotationsAreRestoredAtTheirIndex)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(3));
    for (const int pageNumber : {1, 2}) {
        rudu::Annot first = add(*engine, pageNumber, AnnotType::Ink, {10, 10, 50, 50});
        add(*engine, pageNumber, AnnotType::Link, {10, 110, 50, 150});
        first.obj().put("Popup", add(*engine, pageNumber, AnnotType::Popup, {10, 410, 50, 450}).obj());
        add(*engine, pageNumber, AnnotType::Ink, {10, 210, 50, 250});
        addWidget(*engine, pageNumber, {100, 400, 300, 430}, "Tx", QStringLiteral("name"));
    }
    const auto document = open(QStringLiteral("a.pdf"), engine->saveToBuffer());
    const auto page = document->getPage(2);
    const auto before = page->searchAnnotations({});
    const auto cleared = document->clearAnnotations({0, 2, 9});
    ASSERT_EQ(cleared.size(), 2);
    EXPECT_EQ(cleared[0], before[0]);
    EXPECT_EQ(cleared[1], before[3]);
    EXPECT_EQ(cleared[1]->objectState(), PdfObjectState::Detached);
    EXPECT_EQ(kindsOn(*document, 1).size(), 5);
    EXPECT_EQ(kindsOn(*document, 2), (std::vector{AnnotType::Link, AnnotType::Widget}));
    EXPECT_EQ(before[4]->index(), 1);

    document->addElements({cleared.begin(), cleared.end()});
    EXPECT_EQ(page->searchAnnotations({}), before);
    EXPECT_EQ(kindsOn(*document, 2),
        (std::vector{AnnotType::Ink, AnnotType::Link, AnnotType::Popup, AnnotType::Ink, AnnotType::Widget}));
}

} // namespace
