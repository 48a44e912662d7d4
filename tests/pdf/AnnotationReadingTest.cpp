#include "AnnotationFixture.h"

#include <document/AnnotEditArgs.h>
#include <document/DataMeasure.h>
#include <document/DataViewport.h>
#include <document/ElementChangeArgs.h>
#include <document/IPdfWidget.h>
#include <engine/ElementReader.h>
#include <engine/Field.h>
#include <pdf/MeasureWriting.h>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/RuduExtensions.h>
#include <support/Near.h>

namespace {

using rudu::AnnotType;
using rudu::Name;
using rudu::NewArray;
using rudu::NewDict;

// Tests annotations that were created by other software.
class AnnotationReadingTest : public AnnotationTest {
protected:
    AnnotationPtr addExternal(
        AnnotType type, const Rectangle2D& bounds, const std::function<void(rudu::Obj&)>& write = {})
    {
        const EngineLock engine = _document->lockEngine();
        const rudu::Annot annotation = engine->createAnnot(type, bounds);
        rudu::Obj entries = annotation.obj();
        if (write)
            write(entries);
        rudu::Page page = _document->livePage(1)->ruduPage();
        page.appendAnnot(annotation);
        _document->livePage(1)->reloadAnnotations();
        return annotations().back();
    }
    template <class T>
    std::shared_ptr<T> addExternalAs(
        AnnotType type, const Rectangle2D& bounds, const std::function<void(rudu::Obj&)>& write = {})
    {
        return std::dynamic_pointer_cast<T>(addExternal(type, bounds, write));
    }
    static void draw(rudu::Obj& annotation, const QByteArray& content, const Rectangle2D& box, const Matrix2D& matrix)
    {
        rudu::Obj form = annotation.document()->createStream(content);
        form.put("Subtype", Name{"Form"});
        form.put("BBox", box);
        form.put("Matrix", matrix);
        rudu::Annot(annotation).setAppearance(form);
    }
    static void addFont(rudu::Obj& annotation)
    {
        rudu::Obj font =
            annotation.find("AP").find("N").put("Resources", NewDict()).put("Font", NewDict()).put("F", NewDict());
        font.put("Type", Name{"Font"});
        font.put("Subtype", Name{"Type1"});
        font.put("BaseFont", Name{"Helvetica"});
    }
    // Returns the bounds of the first path of the appearance in page coordinates.
    static Rectangle2D drawnPlace(const AnnotationPtr& annotation)
    {
        const auto drawing = std::dynamic_pointer_cast<PdfRuduAppearance>(annotation->appearance());
        const Path2D path = drawing->readPaths().at(0);
        return path.data.clone(path.transform * drawing->matrix()).figures.at(0).computeBounds();
    }
};

TEST_F(AnnotationReadingTest, invalidEntriesAreClampedOrIgnored)
{
    const auto odd = addExternalAs<IPdfRectangle>(AnnotType::Square, {10, 10, 50, 50}, [](rudu::Obj& entries) {
        entries.put("CA", 50); // a percentage, as some programs write it
        entries.put("C", std::vector<double>{7, -3, 0.5});
        entries.put("IC", std::vector<double>{0.2, 0.4});
        entries.put("BS", NewDict()).put("W", -4);
        entries.put("BE", 5);
        entries.put("Measure", 5);
        entries.put("M", QByteArray("yesterday"));
        entries.put("CreationDate", QByteArray("D:20240229120000-00'30'"));
    });
    EXPECT_EQ(odd->opacity(), 0.5);
    EXPECT_EQ(odd->strokeColor(), ColorComponents(255, 0, 128, 128));
    EXPECT_EQ(odd->fillColor(), ColorPalette::transparent);
    EXPECT_EQ(odd->strokeThickness(), 0);
    EXPECT_FALSE(odd->isCloudy() || odd->measure());
    EXPECT_EQ(odd->dateCreated(), QDateTime({2024, 2, 29}, {12, 30}, Qt::UTC));
    EXPECT_EQ(odd->dateModified(), odd->dateCreated());
    EXPECT_EQ(odd->id(), QString());

    const auto bare = addExternal(AnnotType::Ink, {0, 0, 9, 9});
    EXPECT_FALSE(bare->dateCreated() || bare->dateModified() || bare->appearance());
    const auto freeText = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {0, 0, 90, 20}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("/Times 0 Tf"));
        draw(entries, "BT 0 0 1 rg (Hi) Tj ET", {0, 0, 9, 9}, {});
        entries.put("CA", 0);
    });
    EXPECT_EQ(freeText->fontSize(), 12);
    EXPECT_EQ(freeText->foreground(), ColorPalette::black);
    const auto line = addExternalAs<IPdfLine>(AnnotType::Line, {0, 0, 9, 9},
        [](rudu::Obj& entries) { entries.put("LE", NewArray()).append(Name{"Feather"}); });
    EXPECT_EQ(line->startStyle(), LineEndStyle::None);
}

TEST_F(AnnotationReadingTest, quadPointsAreReadInEitherOrder)
{
    const auto mark = addExternalAs<IPdfTextUnderline>(AnnotType::Underline, {0, 0, 90, 90}, [](rudu::Obj& entries) {
        entries.put("QuadPoints",
            std::vector<double>{10, 30, 50, 30, 10, 20, 50, 20, // line by line, starting at the top
                10, 60, 50, 60, 50, 70, 10, 70, // counterclockwise, starting at the lower left corner
                0, 0, 0, 0, 0, 0, 0, 0});
    });
    ASSERT_EQ(mark->regions().size(), 2);
    EXPECT_EQ(mark->regions()[0], Rectangle2D(10, 20, 50, 30).toQuadrilateral());
    EXPECT_EQ(mark->regions()[1], Rectangle2D(10, 60, 50, 70).toQuadrilateral());
    const auto empty = addExternal(AnnotType::Highlight, {0, 0, 9, 9});
    EXPECT_FALSE(std::dynamic_pointer_cast<PdfRuduAnnotationBase>(empty)->isValid());
}

TEST_F(AnnotationReadingTest, invalidAnnotationsAreRemovedButUnknownTypesAreKept)
{
    {
        const auto engine = _document->ruduDocument();
        rudu::Obj list = engine->page(1).obj().put("Annots", NewArray());
        list.append(engine->createAnnot(AnnotType::Circle, {0, 0, 9, 9}).obj());
        list.append(5);
        list.append(NewDict());
        list.append(engine->catalog().find("Pages"));
        list.append(engine->createAnnot(AnnotType::Caret, {0, 0, 9, 9}).obj());
        list.append(engine->createAnnot(AnnotType::Text, {0, 0, 9, 9}).obj());
    }
    const auto all = annotations();
    ASSERT_EQ(all.size(), 3);
    EXPECT_EQ(_document->ruduDocument()->page(1).annotCount(), 3);
    EXPECT_EQ(all[2]->index(), 2);
    EXPECT_EQ(all[1]->type(), PdfAnnotationType::Unknown);
    EXPECT_FALSE(all[1]->hitTest(Point2D(5, 5)) || all[1]->hitTest(Rectangle2D(0, 0, 9, 9)));
    EXPECT_TRUE(all[2]->hitTest(Point2D(5, 5)));
    EXPECT_EQ(rudu::PDFDoc::open(_document->ruduDocument()->saveToBuffer())->pageCount(), 2);
}

// An appearance can use any coordinates. Viewers fit its /BBox into the annotation's /Rect.
TEST_F(AnnotationReadingTest, restyledExternalAppearancesKeepTheirPosition)
{
    struct {
        Rectangle2D box;
        Matrix2D matrix;
        const char* content;
    } const drawings[] = {
        {{100, 200, 200, 250}, Matrix2D::createTranslation({-100, -200}), "2 w 101 201 98 48 re S"},
        {{0, 0, 100, 50}, {}, "2 w 1 1 98 48 re S"},
        {{0, 0, 200, 100}, {}, "4 w 2 2 196 96 re S"},
        {{0, 0, 50, 100}, {0, 1, -1, 0, 0, 0}, "2 w 1 1 48 98 re S"},
    };
    for (const auto& [box, matrix, content] : drawings) {
        const auto write = [&](rudu::Obj& entries) {
            entries.put("C", std::vector<double>{1, 0, 0});
            rudu::Obj border = entries.put("BS", NewDict());
            border.put("W", 2);
            border.put("S", Name{"D"});
            border.put("D", std::vector<double>{5, 2});
            entries.put("L", std::vector<double>{101, 201, 199, 249});
            draw(entries, content, box, matrix);
        };
        const Rectangle2D bounds(100, 200, 200, 250);
        const auto square = addExternalAs<IPdfRectangle>(AnnotType::Square, bounds, write);
        const auto line = addExternalAs<IPdfLine>(AnnotType::Line, bounds, write);
        EXPECT_TRUE(drawnPlace(square).equals({101, 201, 199, 249}, 0.01)) << content;
        const rudu::Obj original = drawingOf(square);

        const auto args = createEditArgs(*square);
        args->color = ColorPalette::green;
        args->thickness = 6;
        const auto lineArgs = createEditArgs(*line);
        lineArgs->color = ColorPalette::green;
        const auto undo = _document->editAnnots({args, lineArgs});
        EXPECT_TRUE(drawnPlace(square).equals({103, 203, 197, 247}, 0.01)) << content;
        EXPECT_TRUE(drawnPlace(line).equals({101, 201, 199, 249}, 2)) << content;
        EXPECT_EQ(square->bounds(), bounds);
        EXPECT_EQ(rudu::ElementReader(drawingOf(square)).elements().at(0).state.dashes, (std::vector<double>{5, 2}));

        _document->editAnnots(undo);
        EXPECT_EQ(drawingOf(square), original); // undo restores graphics that this program could not regenerate
        EXPECT_EQ(square->bounds(), bounds);
    }
}

TEST_F(AnnotationReadingTest, fillWithoutFillOpacityHasTheOpacityOfTheAnnotation)
{
    const auto square = addExternalAs<IPdfRectangle>(AnnotType::Square, {100, 200, 200, 250}, [](rudu::Obj& entries) {
        entries.put("C", std::vector<double>{1, 0, 0});
        entries.put("IC", std::vector<double>{0, 0, 1});
        entries.put("CA", 0.5);
    });
    const auto expectHalfTransparentFill = [&] {
        EXPECT_NEAR(square->fillColor().alpha(), 128, 1);
        EXPECT_NEAR(rudu::ElementReader(drawingOf(square)).elements().at(0).state.fillOpacity, 0.5, 0.01);
    };
    _document->transformElements({square}, Matrix2D::createTranslation({10, 10}));
    expectHalfTransparentFill();
    const auto args = createEditArgs(*square);
    args->color = ColorPalette::green; // changes the border to an opaque color; the fill must stay half transparent
    _document->editAnnots({args});
    expectHalfTransparentFill();
}

TEST_F(AnnotationReadingTest, dashedBordersStayDashed)
{
    using Write = void (*)(rudu::Obj&);
    const Write waysToSay[] = {
        [](rudu::Obj& entries) {
            rudu::Obj border = entries.put("BS", NewDict());
            border.put("S", Name{"D"});
            border.put("D", std::vector<double>{5, 2});
        },
        [](rudu::Obj& entries) {
            entries.put("Border", std::vector<double>{0, 0, 1}).append(std::vector<double>{5, 2});
        },
        [](rudu::Obj& entries) { draw(entries, "[5 2] 0 d 1 1 98 48 re S", {0, 0, 100, 50}, {}); },
    };
    for (const Write write : waysToSay) {
        const auto square = addExternalAs<IPdfRectangle>(AnnotType::Square, {100, 200, 200, 250}, write);
        for (const ColorComponents color : {ColorPalette::green, ColorPalette::blue}) {
            const auto args = createEditArgs(*square);
            args->color = color;
            _document->editAnnots({args});
            const auto border = rudu::ElementReader(drawingOf(square)).elements().at(0).state;
            EXPECT_EQ(border.dashes, (std::vector<double>{5, 2}));
            EXPECT_EQ(RuduExtensions::toPortable(border.strokeColor), color);
        }
    }
}

TEST_F(AnnotationReadingTest, restyledCloudsStayClouds)
{
    const auto bumpsOf = [](const AnnotationPtr& cloud) {
        return rudu::ElementReader(drawingOf(cloud)).elements().at(0).path.figures.at(0).segments.size();
    };
    const auto cloud = addExternalAs<IPdfPolygon>(AnnotType::Polygon, {90, 90, 310, 210}, [](rudu::Obj& entries) {
        entries.put("Vertices", std::vector<double>{100, 100, 300, 100, 300, 200, 100, 200});
        entries.put("C", std::vector<double>{1, 0, 0});
        entries.put("BE", NewDict()).put("S", Name{"C"});
    });
    const auto args = createEditArgs(*cloud);
    args->thickness = 2;
    _document->editAnnots({args});
    EXPECT_GT(bumpsOf(cloud), 20);

    const auto round = addExternal(AnnotType::Circle, {100, 300, 300, 400}, [](rudu::Obj& entries) {
        entries.put("C", std::vector<double>{0, 0, 1});
        entries.put("BE", NewDict()).put("S", Name{"C"});
    });
    for (const double scale : {0.5, 1.5}) {
        const Rectangle2D bounds = round->bounds();
        _document->transformElements({round}, Matrix2D::createScale(scale, 1));
        EXPECT_GT(bumpsOf(round), 20);
        EXPECT_THAT(round->bounds(), isNear(bounds.transform(Matrix2D::createScale(scale, 1)).bounds(), 0.01));
    }
}

TEST_F(AnnotationReadingTest, newColorKeepsTheRestOfAnExternalAppearance)
{
    const QByteArray hatched = "/Pattern cs /P0 scn 100 530 9 9 re W f ";
    const QByteArray words = "100 530 m 300 530 l S BT /F 10 Tf 185 533 Td (3.20 m \\( 0 g (a)) Tj ET";
    const auto line = addExternalAs<IPdfLine>(AnnotType::Line, {90, 490, 310, 550}, [&](rudu::Obj& entries) {
        entries.put("C", std::vector<double>{0});
        entries.put("L", std::vector<double>{100, 500, 300, 500});
        draw(entries, hatched + "0 G 0.0 0 0 rg " + words, {90, 490, 310, 550},
            Matrix2D::createTranslation({-90, -490}));
        addFont(entries);
    });
    const rudu::Obj original = drawingOf(line);
    const auto restyle = [&](std::optional<ColorComponents> color, std::optional<double> thickness) {
        const auto args = createEditArgs(*line);
        args->color = color;
        args->thickness = thickness;
        return _document->editAnnots({args});
    };
    const auto expectDrawn = [&](const QByteArray& color, double height) {
        EXPECT_EQ(drawingOf(line).streamData(), hatched + color + " RG " + color + " rg " + words);
        EXPECT_NEAR(drawnPlace(line).maxY(), height, 0.01);
    };
    const auto undoGreen = restyle(ColorPalette::green, {});
    expectDrawn("0 1 0", 539);
    _document->transformElements({line}, Matrix2D::createTranslation({0, 10}));
    const auto undoBlue = restyle(ColorPalette::blue, {});
    expectDrawn("0 0 1", 549);
    _document->editAnnots(restyle({}, 5));
    expectDrawn("0 0 1", 549);
    _document->editAnnots(undoBlue);
    _document->transformElements({line}, Matrix2D::createTranslation({0, -10}));
    _document->editAnnots(undoGreen);
    EXPECT_EQ(drawingOf(line), original);

    rudu::Obj inOtherSpace = original;
    inOtherSpace.setStreamData("/Cs1 cs 0 sc 0 0 9 9 re f 1 sc 9 9 9 9 re f");
    restyle(ColorPalette::red, {});
    EXPECT_FALSE(drawingOf(line).streamData().contains(" sc")) << "a gray needs its color space";
}

TEST_F(AnnotationReadingTest, copiesOfExternalShapesKeepTheirAppearance)
{
    const QByteArray hatched = "/Pattern cs /P0 scn 0 0 100 50 re f ";
    const auto original =
        addExternalAs<IPdfRectangle>(AnnotType::Square, {100, 200, 200, 250}, [&](rudu::Obj& entries) {
            entries.put("C", std::vector<double>{1, 0, 0});
            entries.put("IC", std::vector<double>{1, 1, 0});
            draw(entries, hatched + "1 0 0 RG 0 0 100 50 re S", {0, 0, 100, 50}, {});
        });
    const auto paint = [&](const std::shared_ptr<IPdfRectangle>& shape, ColorComponents color) {
        const auto args = createEditArgs(*shape);
        args->color = color;
        _document->editAnnots({args});
        EXPECT_EQ(drawingOf(shape).streamData().left(hatched.size()), hatched) << color.toString().toStdString();
    };
    paint(original, ColorPalette::green);
    const auto copies = _document->addElements({DataPageElementBase::createCopy(original, true)});
    const auto copy = std::dynamic_pointer_cast<IPdfRectangle>(copies.front());
    paint(copy, ColorPalette::blue);
    _document->transformElements({copy}, Matrix2D::createRotation(PageRotation::Clockwise90));
    const auto commented = DataAnnotationBase::createFrom(copy);
    commented->setContents(QStringLiteral("Seen"));
    _document->update({commented});
    paint(copy, ColorPalette::red);
}

TEST_F(AnnotationReadingTest, restyledShapesKeepTheirBlendMode)
{
    const auto area = addExternalAs<IPdfRectangle>(AnnotType::Square, {100, 200, 200, 250}, [](rudu::Obj& entries) {
        draw(entries, "/Through gs 1 1 0 rg 0 0 100 50 re f", {0, 0, 100, 50}, {});
        entries.find("AP")
            .find("N")
            .put("Resources", NewDict())
            .put("ExtGState", NewDict())
            .put("Through", NewDict())
            .put("BM", Name{"Multiply"});
        entries.put("IC", std::vector<double>{1, 1, 0});
    });
    const auto args = createEditArgs(*area);
    args->thickness = 4;
    _document->editAnnots({args});
    const rudu::ElementReader drawing(drawingOf(area));
    for (const rudu::Element& element : drawing.elements())
        EXPECT_EQ(element.state.blendMode, BlendMode2D::Multiply);
}

TEST_F(AnnotationReadingTest, fontSizeIsReadFromTheAppearanceIfTheEntryIsMalformed)
{
    const auto text = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {100, 100, 300, 130}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("//Helvetica 12 Tf 0 g"));
        draw(entries, "q 1 0 0 -1 0 30 cm BT 22 0 0 -22 0 20 Tm /F 1 Tf 0 0 1 rg (Hello) Tj ET Q", {0, 0, 200, 30}, {});
        addFont(entries);
    });
    EXPECT_FLOAT_EQ(text->fontSize(), 22);
    EXPECT_EQ(text->foreground(), ColorPalette::blue);
}

// Programs that write a style sheet (/DS) put an arbitrary color into /DA.
TEST_F(AnnotationReadingTest, textColorIsReadFromTheAppearanceIfThereIsAStyleSheet)
{
    const auto text = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {100, 100, 300, 130}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("0 g /Cour 14 Tf"));
        entries.put("DS", QByteArray("font: Helv 14.0pt; color:#0000FF"));
        entries.put("Contents", QStringLiteral("Hello"));
        draw(entries, "0 g BT /F 14 Tf 0 0 1 rg (Hello) Tj ET", {0, 0, 200, 30}, {});
        addFont(entries);
    });
    EXPECT_EQ(text->foreground(), ColorPalette::blue);
    const auto args = createEditArgs(*text);
    args->foreground = ColorPalette::red;
    const auto undo = _document->editAnnots({args});
    EXPECT_EQ(text->foreground(), ColorPalette::red);
    EXPECT_EQ(rudu::ElementReader(drawingOf(text)).elements().at(0).state.fillColor, (rudu::Color{1, 0, 0}));
    _document->editAnnots(undo);
    EXPECT_EQ(text->foreground(), ColorPalette::blue);

    // The first resize replaces the appearance, so the later ones start from an appearance by this program.
    for (const double width : {1.5, 1.2, 1 / 1.8}) {
        _document->transformElements({text}, Matrix2D::createScale(width, 1, {100, 100}));
        EXPECT_EQ(text->foreground(), ColorPalette::blue);
        EXPECT_FLOAT_EQ(text->fontSize(), 14);
    }
}

TEST_F(AnnotationReadingTest, freeTextWithoutContentsKeepsItsAppearance)
{
    const auto text = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {100, 100, 300, 130}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("0 0 1 rg /Helv 14 Tf"));
        draw(entries, "BT /F 14 Tf 0 0 1 rg (Hello) Tj ET", {0, 0, 200, 30}, {});
        addFont(entries);
    });
    const rudu::Obj drawing = drawingOf(text);
    const auto args = createEditArgs(*text);
    args->foreground = ColorPalette::red;
    _document->editAnnots(_document->editAnnots({args}));
    _document->transformElements({text}, Matrix2D::createScale(0.5, 1, {100, 100}));
    EXPECT_EQ(drawingOf(text), drawing);
    EXPECT_EQ(text->bounds(), Rectangle2D(100, 100, 200, 130));
}

TEST_F(AnnotationReadingTest, enlargedExternalTextKeepsColorsAndRotation)
{
    const auto text = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {100, 100, 130, 300}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("/Helv 9 Tf"));
        entries.put("C", std::vector<double>{1, 1, 0});
        entries.put("Rotate", 90);
        entries.put("Contents", QStringLiteral("Hello"));
        draw(entries, "1 1 0 rg 0 0 30 200 re f BT /F 9 Tf 0 0 1 rg (Hello) Tj ET", {0, 0, 30, 200}, {});
        addFont(entries);
    });
    EXPECT_EQ(text->foreground(), ColorPalette::blue);
    const auto args = createEditArgs(*text);
    args->fontSize = 20;
    _document->editAnnots({args});
    const auto painted = rudu::ElementReader(drawingOf(text)).elements();
    ASSERT_EQ(painted.size(), 3);
    EXPECT_EQ(painted[0].text.text, QStringLiteral("Hello")); // invisible text, which makes the paths searchable
    EXPECT_EQ(painted[1].state.fillColor, (rudu::Color{1, 1, 0}));
    EXPECT_EQ(painted[2].state.fillColor, (rudu::Color{0, 0, 1}));
    // Five characters that run upwards from the lower left corner, as on a page that is rotated by 90 degrees.
    EXPECT_EQ(
        Path2D(painted[2].path.clone(painted[2].state.transform)).computeBounds(), Rectangle2D(100, 100, 120, 150));
}

TEST_F(AnnotationReadingTest, resizedExternalTextKeepsTheFrameOfItsAppearance)
{
    const auto text = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {100, 100, 300, 130}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("/Helv 9 Tf 0 0 1 rg"));
        entries.put("C", std::vector<double>{0, 0, 0}); // some programs write the text color here
        entries.put("BS", rudu::NewDict()).put("W", 2);
        entries.put("Contents", QStringLiteral("Hello"));
        const char* const line = "0 0 1 rg 0 8 20 1 re f "; // underlines the text
        draw(entries, line + QByteArray("1 1 0 rg 1 0 0 RG 2 w 1 1 198 28 re B BT /F 9 Tf 0 0 1 rg (Hello) Tj ET"),
            {0, 0, 200, 30}, {});
        addFont(entries);
    });
    for (const double width : {1.5, 1 / 1.2}) { // the second resize starts from an appearance by this program
        _document->transformElements({text}, Matrix2D::createScale(width, 1, {100, 100}));
        const rudu::Element frame = rudu::ElementReader(drawingOf(text)).elements().at(1);
        EXPECT_EQ(frame.state.fillColor, (rudu::Color{1, 1, 0}));
        EXPECT_EQ(frame.state.strokeColor, (rudu::Color{1, 0, 0}));
        EXPECT_EQ(text->foreground(), ColorPalette::blue);
    }
}

TEST_F(AnnotationReadingTest, restyledExternalCalloutKeepsItsLeaderLine)
{
    const auto callout = addExternalAs<IPdfFreeText>(AnnotType::FreeText, {100, 100, 300, 200}, [](rudu::Obj& entries) {
        entries.put("DA", QByteArray("1 0 0 RG 0 0 1 rg /Helv 10 Tf"));
        entries.put("BS", NewDict()).put("W", 2);
        entries.put("Contents", QStringLiteral("Here"));
        entries.put("CL", std::vector<double>{101, 101, 150, 150, 200, 150});
        entries.put("RD", std::vector<double>{100, 20, 0, 20});
        draw(entries, "1 0 0 RG 2 w 1 1 m 50 50 l 100 50 l S 101 21 98 58 re S", {0, 0, 200, 100}, {});
    });
    const rudu::Obj original = drawingOf(callout);
    // Returns the bounds of the leader line, the box and the text in page coordinates.
    const auto drawn = [&] {
        std::vector<Rectangle2D> places;
        const auto drawing = std::dynamic_pointer_cast<PdfRuduAppearance>(callout->appearance());
        for (const Path2D& path : drawing->readPaths()) {
            const Path2D onPage(path.data.clone(path.transform * drawing->matrix()));
            places.push_back(onPage.computeBounds());
        }
        return places;
    };
    const auto restyle = [&](UFloat fontSize) {
        const auto args = createEditArgs(*callout);
        args->fontSize = fontSize;
        return _document->editAnnots({args});
    };
    const auto undo = restyle(20);
    EXPECT_EQ(drawn(), (std::vector<Rectangle2D>{{101, 101, 200, 150}, {201, 121, 299, 179}, {202, 158, 242, 178}}));
    EXPECT_EQ(callout->bounds(), Rectangle2D(100, 100, 300, 200));
    _document->editAnnots(undo);
    EXPECT_EQ(drawingOf(callout), original);

    // Moves the callout, and doubles its size from the lower left corner.
    _document->transformElements({callout}, Matrix2D::createTranslation({-100, 0}));
    _document->transformElements({callout}, Matrix2D::createScale(2, 2, {0, 100}));
    restyle(20);
    EXPECT_EQ(drawn(), (std::vector<Rectangle2D>{{2, 102, 200, 200}, {201, 141, 399, 259}, {202, 238, 242, 258}}));
}

TEST_F(AnnotationReadingTest, undoOfAMoveRestoresTheAppearanceOfAMeasurement)
{
    const auto scale = [](double feet) {
        return DataMeasure::createNew(1, LengthUnit::Inches, feet, LengthUnit::Feet, 2);
    };
    const Rectangle2D box(90, 480, 190, 540);
    const auto measured = addExternalAs<IPdfLine>(AnnotType::Line, box, [&](rudu::Obj& entries) {
        entries.put("L", std::vector<double>{100, 500, 172, 500});
        entries.put("Contents", QStringLiteral("1.00 ft"));
        entries.put("RC", QStringLiteral("<body><p>1.00 ft</p></body>"));
        RuduExtensions::write(entries.put("Measure", NewDict()), *scale(1));
        // This line is 20 points above the one in /L, so that it differs from an appearance that this program would
        // generate.
        draw(entries, "100 520 m 172 520 l S", box, {});
    });
    const auto drawing = drawingOf(measured);
    const auto plan = DataViewport::createFrom(page(2), false);
    plan->setMeasurement(scale(2));
    _document->addElements({plan});
    const auto before = measured->measure();
    _document->moveElements({{measured, 2, {5, 5}, -1}});
    EXPECT_EQ(measured->contents(), QStringLiteral("2.00ft"));
    EXPECT_FALSE(entriesOf(measured).find("RC")) << "some viewers would still show the old size";
    _document->moveElements({{measured, 1, {-5, -5}, 0, before}});
    EXPECT_EQ(measured->contents(), QStringLiteral("1.00ft"));
    EXPECT_EQ(drawingOf(measured), drawing);
    EXPECT_EQ(measured->bounds(), box);
}

TEST_F(AnnotationReadingTest, annotationsAreReadWhileTheEngineIsBusy)
{
    const std::vector<AnnotationPtr> records = everyKind();
    _document->addElements({records.begin(), records.end()});
    const auto link = addExternalAs<IPdfLink>(AnnotType::Link, {0, 0, 9, 9}, [this](rudu::Obj& entries) {
        entries.put("Dest", rudu::Destination::createXYZ(_document->ruduDocument()->page(2), 60, 230, 0).obj());
    });
    const BusyEngine busy(_document);
    const auto all = annotations();
    ASSERT_EQ(all.size(), records.size() + 1);
    EXPECT_EQ(describe(*all[0]), describe(*records[0]));
    EXPECT_TRUE(all[0]->hitTest(Point2D(101, 120)));
    EXPECT_EQ(link->targetPage(), page(2));
    EXPECT_EQ(link->targetPoint(), Point2D(60, 230));
    EXPECT_EQ(describe(*DataAnnotationBase::createFrom(all[5])), describe(*records[5]));
}

TEST_F(AnnotationReadingTest, hitTestsMatchTheVisibleShape)
{
    const auto hollow = add(rectangle({100, 100, 200, 200}));
    const auto filled =
        add(DataRectangle::createNew(page(), {100, 100, 200, 200}, 4, ColorPalette::red, ColorPalette::red));
    const auto line = add(DataLine::createNew(
        page(), {100, 150, 200, 150}, LineEndStyle::None, LineEndStyle::None, 4, ColorPalette::red, 0));
    const auto triangle =
        add(DataPolygon::createNew(page(), Polygon2D({{100, 100}, {200, 100}, {100, 200}}), 4, ColorPalette::red, 0));
    _document->transformElements({line}, Matrix2D::createRotation(Angle::fromDegrees(90), {150, 150}));
    struct {
        Point2D point;
        bool hollow, filled, line, triangle;
    } const points[] = {
        {{101, 150}, true, true, false, true},
        {{150, 120}, false, true, true, true}, // the line was rotated, and is vertical now
        {{180, 180}, false, true, false, false},
        {{99, 99}, false, false, false, false},
    };
    for (const auto& row : points) {
        EXPECT_EQ(hollow->hitTest(row.point), row.hollow) << row.point.x;
        EXPECT_EQ(filled->hitTest(row.point), row.filled) << row.point.x;
        EXPECT_EQ(line->hitTest(row.point), row.line) << row.point.x;
        EXPECT_EQ(triangle->hitTest(row.point), row.triangle) << row.point.x;
    }
    struct {
        Line2D line;
        bool hollow, filled;
    } const lines[] = {
        {{120, 120, 180, 180}, false, true},
        {{50, 150, 250, 150}, true, true},
        {{101, 120, 101, 180}, false, true}, // completely inside of the border, without crossing an edge
        {{0, 0, 50, 50}, false, false},
    };
    for (const auto& row : lines) {
        EXPECT_EQ(hollow->hitTest(row.line), row.hollow) << row.line.toString().toStdString();
        EXPECT_EQ(filled->hitTest(row.line), row.filled) << row.line.toString().toStdString();
    }
}

TEST_F(AnnotationReadingTest, onlyLinksToPagesAndUrlsAreValid)
{
    const auto engine = _document->ruduDocument();
    const rudu::Destination second = rudu::Destination::createFit(engine->page(2));
    const rudu::Action named = rudu::Action::createGoTo(QStringLiteral("chapter"), second);
    const auto address = [](const char* uri) {
        return [uri](rudu::Obj& entries) {
            rudu::Obj action = entries.put("A", NewDict());
            action.put("S", Name{"URI"});
            action.put("URI", QByteArray(uri));
        };
    };
    struct {
        std::function<void(rudu::Obj&)> write;
        QString uri;
        bool leadsToPage;
    } const links[] = {
        {[&](rudu::Obj& entries) { entries.put("Dest", second.obj()); }, {}, true},
        {[&](rudu::Obj& entries) { entries.put("Dest", QByteArray("chapter")); }, {}, true},
        {[&](rudu::Obj& entries) { entries.put("A", named.obj()); }, {}, true},
        {address("https://example.org/a?b=c"), QStringLiteral("https://example.org/a?b=c"), false},
        {address("example.org"), {}, false},
        {address("file:///etc/passwd"), {}, false},
        {[&](rudu::Obj& entries) { entries.put("A", NewDict()).put("S", Name{"JavaScript"}); }, {}, false},
        {[&](rudu::Obj& entries) { entries.put("Dest", QByteArray("nowhere")); }, {}, false},
        {{}, {}, false},
    };
    for (const auto& row : links) {
        const auto link = addExternalAs<IPdfLink>(AnnotType::Link, {0, 0, 9, 9}, row.write);
        EXPECT_EQ(link->uri().toString(), row.uri) << &row - links;
        EXPECT_EQ(link->targetPage(), row.leadsToPage ? page(2) : nullptr) << &row - links;
        const bool isValid = std::dynamic_pointer_cast<PdfRuduAnnotationBase>(link)->isValid();
        EXPECT_EQ(isValid, row.leadsToPage || !row.uri.isEmpty()) << &row - links;
    }
}

TEST_F(AnnotationReadingTest, propertiesOfFormFieldsAreRead)
{
    const auto field = [](const char* kind, int flags, const std::function<void(rudu::Obj&)>& write) {
        return [=](rudu::Obj& entries) {
            entries.put("FT", Name{kind});
            entries.put("Ff", flags);
            entries.put("T", QStringLiteral("name"));
            write(entries);
        };
    };
    const Rectangle2D bounds(0, 0, 100, 25);
    const auto text =
        addExternalAs<IPdfWidgetTextBox>(AnnotType::Widget, bounds, field("Tx", 1 | 1 << 12, [](rudu::Obj& entries) {
            entries.put("V", QStringLiteral("Grüße"));
            entries.put("DA", QByteArray("1 0 0 rg 2 w 3.7 Tc /Helv 0 Tf"));
            entries.put("Q", 2);
            entries.put("MaxLen", 30);
        }));
    ASSERT_TRUE(text);
    EXPECT_EQ(text->text(), QStringLiteral("Grüße"));
    EXPECT_EQ(text->name(), QStringLiteral("name"));
    EXPECT_TRUE(text->isReadonly() && text->isMultline() && text->isSpellChecked() && !text->isPassword());
    EXPECT_EQ(text->textAlignment(), CharacterAlignment::Right);
    EXPECT_EQ(text->maxLength(), 30);
    EXPECT_EQ(text->fontSize(), 12);
    EXPECT_EQ(text->characterSpacing(), 3);
    EXPECT_EQ(text->foreground(), ColorPalette::red);
    EXPECT_EQ(text->strokeThickness(), 2);

    const auto combo =
        addExternalAs<IPdfWidgetComboBox>(AnnotType::Widget, bounds, field("Ch", 1 << 17, [](rudu::Obj& entries) {
            rudu::Obj options = entries.put("Opt", NewArray());
            options.append(QStringLiteral("one"));
            options.append(QStringLiteral("two"));
            entries.put("V", QStringLiteral("two"));
        }));
    EXPECT_EQ(combo->options(), std::vector({QStringLiteral("one"), QStringLiteral("two")}));
    EXPECT_EQ(combo->selected(), std::vector({QStringLiteral("two")}));
    EXPECT_EQ(combo->fontSize(), 10);

    const auto isOn = [](rudu::Obj& entries) { entries.put("AS", Name{"Yes"}); };
    EXPECT_TRUE(addExternalAs<IPdfWidgetCheckBox>(AnnotType::Widget, bounds, field("Btn", 0, isOn))->isChecked());
    EXPECT_TRUE(
        addExternalAs<IPdfWidgetRadioButton>(AnnotType::Widget, bounds, field("Btn", 1 << 15, isOn))->isSelected());
    const auto isSigned = [](rudu::Obj& entries) { entries.put("V", NewDict()); };
    EXPECT_FALSE(addExternalAs<IPdfWidgetSignature>(AnnotType::Widget, bounds, field("Sig", 0, isOn))->isReadonly());
    EXPECT_TRUE(addExternalAs<IPdfWidgetSignature>(AnnotType::Widget, bounds, field("Sig", 0, isSigned))->isReadonly());
    EXPECT_EQ(addExternal(AnnotType::Widget, bounds, field("Btn", 1 << 16, isOn))->type(), PdfAnnotationType::Unknown);
}

} // namespace
