#include <engine/ElementBuilder.h>
#include <engine/ElementReader.h>
#include <engine/ElementWriter.h>
#include <engine/EngineError.h>
#include <engine/PDFDoc.h>

#include <gmock/gmock.h>
#include <QBuffer>
#include <QImage>

using namespace rudu;
using testing::ElementsAre;

namespace {

PathGeometry2D square(double size)
{
    return PathGeometry2D(PathFigure2D::createRectangle({0, 0, size, size}, true));
}

struct Form {
    std::shared_ptr<PDFDoc> document = PDFDoc::create();
    ElementBuilder builder{*document};
    ElementWriter writer{*document};

    std::vector<Element> readBack()
    {
        const ElementReader reader(writer.finishForm({0, 0, 100, 100}));
        EXPECT_EQ(reader.failure(), QString());
        return reader.elements();
    }
};

std::vector<Element> readContent(const char* content)
{
    const auto document = PDFDoc::create();
    return ElementReader(document->createStream(content)).elements();
}

} // namespace

TEST(Element, aFilledAndStrokedPathIsReadBackAsOneElementWithItsWholeState)
{
    Form form;
    Element path = form.builder.createPath(square(10));
    path.isFilled = path.isStroked = true;
    path.state.transform = Matrix2D::createTranslation({3, 4});
    path.state.fillColor = {1, 0.5, 0};
    path.state.strokeColor = {0, 0, 1};
    path.state.fillOpacity = 0.25;
    path.state.strokeOpacity = 0.5;
    path.state.lineWidth = 2.5;
    path.state.lineCap = CapStyle::Round;
    path.state.lineJoin = LineJoin::Bevel;
    path.state.miterLimit = 4;
    path.state.dashes = {3, 1};
    path.state.blendMode = BlendMode2D::Multiply;
    form.writer.write(path);
    form.writer.write(form.builder.createPath(square(5))); // neither filled nor stroked, so it is not written

    const std::vector<Element> elements = form.readBack();
    ASSERT_EQ(elements.size(), 1);
    const Element& read = elements[0];
    EXPECT_TRUE(read.isFilled && read.isStroked);
    EXPECT_EQ(read.path.fillRule, path.path.fillRule);
    EXPECT_EQ(read.path.figures.at(0).getVertices(), path.path.figures.at(0).getVertices());
    EXPECT_EQ(read.state.transform, path.state.transform);
    EXPECT_EQ(read.state.fillColor, path.state.fillColor);
    EXPECT_EQ(read.state.strokeColor, path.state.strokeColor);
    EXPECT_EQ(read.state.fillOpacity, 0.25);
    EXPECT_EQ(read.state.strokeOpacity, 0.5);
    EXPECT_EQ(read.state.lineWidth, 2.5);
    EXPECT_EQ(read.state.lineCap, CapStyle::Round);
    EXPECT_EQ(read.state.lineJoin, LineJoin::Bevel);
    EXPECT_EQ(read.state.miterLimit, 4);
    EXPECT_THAT(read.state.dashes, ElementsAre(3, 1));
    EXPECT_EQ(read.state.blendMode, BlendMode2D::Multiply);
}

TEST(Element, unfilledFiguresOfAFilledPathAreOnlyStroked)
{
    Form form;
    PathFigure2D open({0, 0});
    open.appendLine({5, 5});
    open.appendLine({0, 10});
    Element path = form.builder.createPath(square(10));
    path.path.figures.push_back(open);
    path.isFilled = path.isStroked = true;
    form.writer.write(path);
    path.path.figures = {open};
    form.writer.write(path);

    std::vector<std::tuple<bool, bool, std::size_t>> read;
    for (const Element& element : form.readBack())
        read.emplace_back(element.isFilled, element.isStroked, element.path.figures.size());
    EXPECT_THAT(read, ElementsAre(std::tuple(true, false, 1), std::tuple(false, true, 2), std::tuple(false, true, 1)));
}

TEST(Element, curvesAndArcsKeepTheirShape)
{
    Form form;
    PathFigure2D figure({0, 0});
    figure.appendBezier({10, 0}, {2, 5}, {8, 5});
    figure.appendBezier({20, 0}, {15, 9});
    figure.appendArc({30, 0}, 5, RotationDirection::Clockwise, false);
    Element path = form.builder.createPath(PathGeometry2D(figure));
    path.isStroked = true;
    form.writer.write(path);

    const PathFigure2D read = form.readBack().at(0).path.figures.at(0);
    EXPECT_EQ(read.segments.at(0), PathSegment2D(BezierSegment2D{{10, 0}, {2, 5}, {8, 5}}));
    EXPECT_EQ(read.segments.at(1), PathSegment2D(BezierSegment2D{{20, 0}, {10, 0}, {15, 9}}));
    EXPECT_TRUE(read.endPoint().equalTo({30, 0}, 0.001));
    // The middle of the half circle is below its ends, because angles grow counterclockwise with y pointing up.
    const Point2D middle = read.segments.at(2).point();
    EXPECT_TRUE(middle.equalTo({25, -5}, 0.001)) << middle.toString().toStdString();
    EXPECT_FALSE(read.isClosed);
}

// Other software uses all of these operators, this program only a few.
TEST(Element, allPathAndColorOperatorsAreRead)
{
    const auto summary = [](const char* content) {
        std::string text;
        for (const Element& element : readContent(content)) {
            const Rectangle2D box = Rectangle2D::from(element.path.figures.at(0).getVertices());
            text += element.isFilled ? element.path.fillRule == FillRule2D::EvenOdd ? "f*" : "f" : "";
            text += element.isStroked ? "s" : "";
            text += element.path.figures.at(0).isClosed ? "h " : " ";
            text += box.toString(0).toStdString() + " ";
            const Color& color = element.isFilled ? element.state.fillColor : element.state.strokeColor;
            text += std::to_string(int(color.red * 255)) + ' ' + std::to_string(int(color.green * 255)) + ' '
                + std::to_string(int(color.blue * 255)) + ';';
        }
        return text;
    };
    const auto box = [](double x1, double y1, double x2, double y2) {
        return Rectangle2D(x1, y1, x2, y2).toString(0).toStdString();
    };
    const std::pair<const char*, std::string> cases[] = {
        {"1 0 0 rg 1 2 3 4 re f", "fh " + box(1, 2, 4, 6) + " 255 0 0;"},
        {"q 0 1 0 rg Q 0 0 1 1 re f*", "f*h " + box(0, 0, 1, 1) + " 0 0 0;"},
        {"0 0 m 5 5 l s", "sh " + box(0, 0, 5, 5) + " 0 0 0;"},
        {"1 G 0 0 m 5 5 l S", "s " + box(0, 0, 5, 5) + " 255 255 255;"},
        {"0 0 0 0 k 0 0 9 9 re B", "fsh " + box(0, 0, 9, 9) + " 255 255 255;"},
        {"/DeviceRGB cs 0 0 1 sc 0 0 9 9 re f", "fh " + box(0, 0, 9, 9) + " 0 0 255;"},
        {"0 0 9 9 re W n 1 1 2 2 re f", "fh " + box(1, 1, 3, 3) + " 0 0 0;"},
        {"Q Q Q 0 0 9 9 re f", "fh " + box(0, 0, 9, 9) + " 0 0 0;"},
    };
    for (const auto& [content, expected] : cases)
        EXPECT_EQ(summary(content), expected) << content;
}

// Each element has its own copy of the dash array. A malicious file of 3 kB could create a thousand copies of a million
// dashes.
TEST(Element, lengthOfDashArraysIsLimited)
{
    const QByteArray content = '[' + QByteArray("1 ").repeated(1000) + "] 0 d 0 0 m 9 9 l S";
    EXPECT_EQ(readContent(content.constData()).at(0).state.dashes.size(), 32U);
}

TEST(Element, anImageKeepsItsPixelsAndTransparency)
{
    QImage picture(3, 2, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    picture.setPixelColor(0, 0, Qt::red);
    picture.setPixelColor(2, 1, QColor(0, 0, 255, 128));
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.save(&file, "PNG");

    Form form;
    Element image = form.builder.createImage(file.data());
    EXPECT_EQ(image.state.transform, Matrix2D::createScale(3, 2));
    image.state.fillOpacity = 0.5;
    form.writer.write(image);

    const Element read = form.readBack().at(0);
    ASSERT_EQ(read.type, Element::Type::Image);
    EXPECT_EQ(read.state.fillOpacity, 0.5);
    const QImage back = QImage::fromData(read.image.toPng()).convertToFormat(QImage::Format_ARGB32);
    ASSERT_EQ(back.size(), picture.size());
    EXPECT_EQ(back.pixelColor(0, 0), QColor(Qt::red));
    EXPECT_EQ(back.pixelColor(1, 0).alpha(), 0);
    EXPECT_EQ(back.pixelColor(2, 1), QColor(0, 0, 255, 128));
    EXPECT_THROW(form.builder.createImage("no picture"), EngineError);
}

TEST(Element, anOpaqueImageGetsNoMask)
{
    QImage picture(3, 2, QImage::Format_ARGB32);
    picture.fill(Qt::red);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.save(&file, "PNG");
    Form form;
    form.writer.write(form.builder.createImage(file.data()));
    const Obj image = form.writer.finishForm({0, 0, 3, 2}).find("Resources").find("XObject").find("X0");
    EXPECT_TRUE(image.isStream());
    EXPECT_FALSE(image.find("SMask"));
}

TEST(Element, textIsReadBackWithItsLineBreaksAndSize)
{
    Form form;
    Element text = form.builder.createText("12,5 m²\nÄ", "Helvetica, Arial, Sans-Serif", 9);
    text.text.rise = 2;
    form.writer.write(text);
    const Element read = form.readBack().at(0);
    ASSERT_EQ(read.type, Element::Type::Text);
    EXPECT_EQ(read.text.text, text.text.text);
    EXPECT_EQ(read.text.fontSize, 9);
    EXPECT_EQ(read.text.rise, 2);
}

TEST(Element, fontIsEmbeddedOncePerDocument)
{
    Form first;
    const Element text = first.builder.createText("1", "Helvetica", 9);
    const auto size = [&] { return first.document->saveToBuffer().size(); };
    const auto put = [&] {
        ElementWriter writer(*first.document);
        writer.write(text);
        const Page page = first.document->createPage({0, 0, 100, 100});
        writer.finishOn(page);
        first.document->appendPage(page);
    };
    put();
    const qsizetype withOne = size();
    put();
    EXPECT_LT(size() - withOne, 2000); // a second copy of the font would take 30,000 bytes
}
