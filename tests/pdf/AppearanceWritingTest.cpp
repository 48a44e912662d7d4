#include <document/DataAppearance.h>
#include <engine/ElementReader.h>
#include <engine/PDFDoc.h>
#include <pdf/AppearanceWriting.h>
#include <pdf/PdfRuduAppearance.h>
#include <support/FakeCanvas.h>
#include <support/Printing.h>
#include <support/Qpdf.h>

namespace {

using rudu::Element;

class AppearanceWritingTest : public testing::Test {
protected:
    AppearanceWritingTest() { FakeCanvas::install(); }

    rudu::Obj write(const DataAppearance::Ptr& record) const { return RuduExtensions::createAppearance(*_pdf, record); }
    std::vector<Element> writtenElements(const Rectangle2D& bounds, IVectorElement2D element) const
    {
        return rudu::ElementReader(write(std::make_shared<DataAppearance>(bounds, std::move(element)))).elements();
    }
    // Returns a file in which the appearance belongs to a stamp on its page.
    QByteArray fileWith(const rudu::Obj& appearance) const
    {
        const rudu::Page page = _pdf->createPage({0, 0, 200, 200});
        _pdf->appendPage(page);
        rudu::Annot stamp = _pdf->createAnnot(rudu::AnnotType::Stamp, *appearance.find("BBox").asRectangle());
        stamp.setAppearance(appearance);
        rudu::Page(page).appendAnnot(stamp);
        return _pdf->saveToBuffer();
    }

    std::shared_ptr<rudu::PDFDoc> _pdf = rudu::PDFDoc::create();
};

TEST_F(AppearanceWritingTest, strokeOfARectangleIsInsideItsBounds)
{
    const auto record = DataAppearance::createRectangle({0, 0, 100, 50}, 4, ColorPalette::red, 0);
    const rudu::Obj form = write(record);
    EXPECT_EQ(form.find("BBox").asRectangle(), Rectangle2D(0, 0, 100, 50));
    EXPECT_EQ(form.find("Matrix").asMatrix(), Matrix2D());
    EXPECT_EQ(form.find("Subtype").asName(), "Form");

    const PdfRuduAppearance appearance(form, {});
    EXPECT_EQ(appearance.pathCount(), 1);
    const std::vector<Path2D> paths = appearance.readPaths();
    ASSERT_EQ(paths.size(), 1);
    EXPECT_EQ(paths[0].data.figures.at(0).computeBounds(), Rectangle2D(2, 2, 98, 48));
    EXPECT_EQ(paths[0].strokeThickness, 4);
    EXPECT_EQ(paths[0].stroke, ColorPalette::red);
    EXPECT_EQ(paths[0].fill, ColorPalette::transparent);
    qpdf::expectValid(fileWith(form));
}

TEST_F(AppearanceWritingTest, pathsComeBackAsTheyWere)
{
    Path2D path(PathGeometry2D(PathFigure2D::createPolygon(Polygon2D({{10, 10}, {90, 10}, {50, 80}}), true)));
    path.data.fillRule = FillRule2D::Nonzero;
    path.fill = ColorComponents(10, 200, 30, 128);
    path.stroke = ColorComponents(1, 2, 3, 64);
    path.strokeThickness = 2.5;
    path.startCap = path.endCap = CapStyle::Square;
    path.lineJoin = LineJoin::Bevel;
    path.setMiterLimit(3);
    path.blendMode = BlendMode2D::Multiply;
    path.transform = {2, 0.5, 0, 1, 7, 9};
    const auto elements = writtenElements({0, 0, 300, 300}, path);
    ASSERT_EQ(elements.size(), 1);
    EXPECT_EQ(RuduExtensions::asPath(elements[0]), path);
}

TEST_F(AppearanceWritingTest, onlyVisiblePaintIsWritten)
{
    struct {
        ColorComponents fill, stroke;
        float thickness;
        std::vector<std::pair<bool, bool>> painted; // filled, stroked
    } const cases[] = {
        {ColorPalette::red, ColorPalette::blue, 2, {{true, true}}},
        {ColorPalette::red, 0x000000FF, 2, {{true, false}}},
        {0x00FF0000, ColorPalette::blue, 2, {{false, true}}},
        // A line width of 0 would be the thinnest visible line in PDF.
        {ColorPalette::red, ColorPalette::blue, 0, {{true, false}}},
        {0, 0, 2, {}},
    };
    for (const auto& row : cases) {
        Path2D path(PathGeometry2D(PathFigure2D::createRectangle({0, 0, 9, 9}, true)));
        path.fill = row.fill;
        path.stroke = row.stroke;
        path.strokeThickness = row.thickness;
        std::vector<std::pair<bool, bool>> painted;
        for (const Element& element : writtenElements({0, 0, 9, 9}, path)) {
            painted.emplace_back(element.isFilled, element.isStroked);
            EXPECT_EQ(std::min(element.state.fillOpacity, element.state.strokeOpacity), 1) << "transparent";
        }
        EXPECT_EQ(painted, row.painted) << row.fill.value << ' ' << row.stroke.value << ' ' << row.thickness;
    }
}

TEST_F(AppearanceWritingTest, labelsAreWrittenAsText)
{
    Text2D label;
    label.setText(QStringLiteral("2.00 ft\r\n\r\nµm"));
    label.fontFamily = DataAppearance::defaultFontFamily();
    label.fontSize = label.lineHeight = 20;
    label.fill = ColorPalette::black;
    label.transform = Matrix2D::createTranslation({30, 40});
    auto elements = writtenElements({0, 0, 200, 200}, label);
    ASSERT_EQ(elements.size(), 1);
    EXPECT_EQ(elements[0].text.text, QStringLiteral("2.00 ft\nµm"));
    EXPECT_EQ(elements[0].text.rise, 4);
    EXPECT_EQ(elements[0].text.mode, rudu::TextMode::Fill);
    EXPECT_EQ(elements[0].state.transform, label.transform);

    label.fill = 0;
    elements = writtenElements({0, 0, 200, 200}, label);
    ASSERT_EQ(elements.size(), 1);
    EXPECT_EQ(elements[0].text.mode, rudu::TextMode::Invisible);
}

TEST_F(AppearanceWritingTest, damagedAppearancesAreReadUpToTheDamage)
{
    rudu::Obj form = _pdf->createStream("0 0 10 10 re f 5 5 (");
    form.put("BBox", Rectangle2D(0, 0, 10, 10));
    const PdfRuduAppearance appearance(form, {});
    EXPECT_EQ(appearance.pathCount(), 1);
    EXPECT_EQ(appearance.bounds(), Rectangle2D(0, 0, 10, 10));
    EXPECT_THROW(PdfRuduAppearance(_pdf->createObject(rudu::NewDict()), {}), ArgumentError);
}

} // namespace
