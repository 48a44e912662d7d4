#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <engine/Field.h>
#include <engine/inner/Context.h>
#include <engine/PDFDoc.h>
#include <engine/PDFDraw.h>

#include <gtest/gtest.h>
#include <QElapsedTimer>
#include <QImage>
#include <thread>

using namespace rudu;

namespace {

// Image as the rasterizer writes it. `pixel` returns the four bytes of a pixel in hexadecimal.
struct Picture {
    int width;
    int height;
    QByteArray bytes;

    Picture(int width, int height) : width(width), height(height), bytes(qsizetype(width) * height * 4, '\xFF') { }
    uchar* data() { return reinterpret_cast<uchar*>(bytes.data()); }
    std::string pixel(int x, int row) const
    {
        return bytes.mid((qsizetype(row) * width + x) * 4, 4).toHex().toStdString();
    }
};

constexpr const char* red = "0000ffff";
constexpr const char* blue = "ff0000ff";
constexpr const char* white = "ffffffff";

Picture draw(const Page& page, const Rectangle2D& region, double scale = 1, PDFRasterizer&& rasterizer = {})
{
    Picture picture(int(std::ceil(region.width() * scale)), int(std::ceil(region.height() * scale)));
    const Matrix2D toPixels = Matrix2D::createTranslation(-region.bottomLeft()) * Matrix2D::createScale(scale, scale);
    EXPECT_TRUE(
        rasterizer.rasterize(page, picture.data(), picture.width, picture.height, picture.width * 4, toPixels, region));
    return picture;
}

Page appendPage(PDFDoc& document, const QByteArray& content = {})
{
    const Page page = document.createPage({0, 0, 100, 50});
    page.obj().put("Contents", document.createStream(content));
    document.appendPage(page);
    return page;
}

// Adds an annotation that is a square of 10 points, with its corner at the given point.
Annot appendMark(Page page, const Point2D& place, AnnotType type = AnnotType::Square, const Color& color = {0, 0, 1})
{
    PDFDoc& document = *page.obj().document();
    Element square =
        ElementBuilder(document).createPath(PathGeometry2D(PathFigure2D::createRectangle({0, 0, 10, 10}, true)));
    square.isFilled = true;
    square.state.fillColor = color;
    ElementWriter writer(document);
    writer.write(square);
    Annot annot = document.createAnnot(type, {place, place + Point2D(10, 10)});
    annot.setAppearance(writer.finishForm({0, 0, 10, 10}));
    page.appendAnnot(annot);
    return annot;
}

// Returns a page content of many lines, each drawn by an operator of its own.
QByteArray heavyContent(int lines)
{
    QByteArray content;
    for (int i = 0; i < lines; ++i)
        content += "0 " + QByteArray::number(i % 50) + " m 100 " + QByteArray::number(i % 37) + " l S\n";
    return content;
}

} // namespace

TEST(PDFRasterizer, pageRotationIsNotAppliedToTiles)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document, "1 0 0 rg 0 0 10 10 re f");
    for (const PageRotation turn : {PageRotation::None, PageRotation::Clockwise90}) {
        page.setRotation(turn);
        const Picture picture = draw(page, {0, 0, 100, 50}, 1.5);
        EXPECT_EQ(picture.bytes.size(), 45'000);
        EXPECT_EQ(picture.pixel(0, 0), red);
        EXPECT_EQ(picture.pixel(149, 0), white);
        EXPECT_EQ(picture.pixel(0, 74), white);
    }
}

// A box, an image, two types of gradients, a JPEG 2000 image and black use CMYK. The last box uses RGB, although the
// page is blended in CMYK.
TEST(PDFRasterizer, cmykIsConvertedAsPrintedAndRgbIsUnchanged)
{
    const auto document = PDFDoc::create();
    const Page page = appendPage(*document,
        "1 0 1 0 k 0 0 10 10 re f q 10 0 0 10 10 0 cm BI /W 1 /H 1 /BPC 8 /CS /CMYK /F /AHx ID FF00FF00> EI Q "
        "q 10 0 0 10 20 0 cm 0 0 1 1 re W n /Line sh Q q 10 0 0 10 30 0 cm /Area sh Q "
        "q 10 0 0 10 40 0 cm /Scan Do Q 0 0 0 1 k 50 0 10 10 re f 1 0 0 rg 60 0 10 10 re f");
    Obj resources = page.obj().put("Resources", NewDict());
    Obj scan = document->createStream(QByteArray::fromHex(
        "ff4fff5100320000000000010000000100000000000000000000000100000001000000000000000000040701010701"
        "01070101070101ff52000c00000001000004040001ff5c00044040ff90000a00000000001e0001ff93cfb40400df80"
        "0807cfb40400df800807ffd9"));
    scan.put("Subtype", Name{"Image"});
    scan.put("Width", 1);
    scan.put("Height", 1);
    scan.put("ColorSpace", Name{"DeviceCMYK"});
    Obj filters = scan.put("Filter", NewArray());
    filters.append(Name{"FlateDecode"}); // because `createStream` compresses the data
    filters.append(Name{"JPXDecode"});
    resources.put("XObject", NewDict()).put("Scan", scan);
    Obj gradients = resources.put("Shading", NewDict());
    for (const bool isLine : {true, false}) {
        Obj function = document->createStream(isLine ? "{ pop 1 0 1 0 }" : "{ pop pop 1 0 1 0 }");
        function.put("FunctionType", 4);
        function.put("Domain", isLine ? std::vector<double>{0, 1} : std::vector<double>{0, 1, 0, 1});
        function.put("Range", std::vector<double>{0, 1, 0, 1, 0, 1, 0, 1});
        Obj gradient = gradients.put(isLine ? "Line" : "Area", NewDict());
        gradient.put("ShadingType", isLine ? 2 : 1);
        gradient.put("ColorSpace", Name{"DeviceCMYK"});
        gradient.put("Coords", std::vector<double>{0, 0, 1, 0});
        gradient.put("Function", function);
    }
    Obj group = page.obj().put("Group", NewDict());
    group.put("S", Name{"Transparency"});
    group.put("CS", Name{"DeviceCMYK"});
    const Picture picture = draw(page, {0, 0, 100, 50});
    constexpr const char* green = "50a600ff";
    constexpr const char* black = "000000ff";
    const char* const expected[] = {green, green, green, green, green, black, red};
    for (int i = 0; i < 7; ++i)
        EXPECT_EQ(picture.pixel(5 + 10 * i, 5), expected[i]) << i;
}

TEST(PDFRasterizer, partlyCoveredPixelsArePainted)
{
    const auto document = PDFDoc::create();
    const Page page = appendPage(*document, "1 0 0 rg 0 0 100 50 re f");
    const Picture picture = draw(page, {20, 20, 30.2, 30});
    EXPECT_EQ(picture.width, 11);
    EXPECT_EQ(picture.pixel(10, 5), red);
}

TEST(PDFRasterizer, annotationsAndFieldsCanBeHiddenSeparately)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    appendMark(page, {0, 0});
    Obj field = appendMark(page, {20, 0}, AnnotType::Widget).obj();
    field.put("FT", Name{"Tx"});
    field.put("T", QStringLiteral("name"));

    struct Case {
        bool annotations, fields, highlight;
        const char *annotation, *field;
    };
    for (const Case& c : {Case{true, true, false, blue, blue}, Case{false, true, false, white, blue},
             Case{true, false, false, blue, white}, Case{true, false, true, blue, "ffe4deff"}}) {
        PDFRasterizer rasterizer;
        rasterizer.setDrawAnnotations(c.annotations);
        rasterizer.setDrawFields(c.fields);
        rasterizer.setHighlightFields(c.highlight);
        const Picture picture = draw(page, {0, 0, 100, 50}, 1, std::move(rasterizer));
        EXPECT_EQ(picture.pixel(5, 5), c.annotation);
        EXPECT_EQ(picture.pixel(25, 5), c.field) << c.annotations << c.fields << c.highlight;
        EXPECT_EQ(picture.pixel(45, 5), white);
    }
}

TEST(PDFRasterizer, digitalSignaturesAreNotHighlightedAsFieldsToFillIn)
{
    const auto document = PDFDoc::create();
    const Page page = appendPage(*document);
    for (const double x : {0, 20}) {
        Obj field = appendMark(page, {x, 0}, AnnotType::Widget, {1, 1, 1}).obj();
        field.put("FT", Name{"Sig"});
        if (x > 0)
            field.put("V", NewDict());
    }
    PDFRasterizer rasterizer;
    rasterizer.setHighlightFields(true);
    const Picture picture = draw(page, {0, 0, 100, 50}, 1, std::move(rasterizer));
    EXPECT_EQ(picture.pixel(5, 5), "ffe4deff");
    EXPECT_EQ(picture.pixel(25, 5), white);
}

TEST(PDFRasterizer, annotationsAndFieldsAreDrawnInTheOrderOfThePage)
{
    const auto document = PDFDoc::create();
    const Page page = appendPage(*document);
    const Color redColor = {1, 0, 0};
    const auto appendField = [&](const Point2D& place, const char* name) {
        Obj field = appendMark(page, place, AnnotType::Widget, redColor).obj();
        field.put("FT", Name{"Tx"});
        field.put("T", QString::fromLatin1(name));
    };
    appendField({0, 0}, "below ink");
    appendMark(page, {5, 0});
    appendMark(page, {20, 0});
    appendField({25, 0}, "above ink");
    for (const bool isHighlighted : {false, true}) {
        PDFRasterizer rasterizer;
        rasterizer.setHighlightFields(isHighlighted);
        const Picture picture = draw(page, {0, 0, 100, 50}, 1, std::move(rasterizer));
        const char* const field = isHighlighted ? "0000deff" : red;
        for (const auto& [x, color] :
            {std::pair(2, field), {7, blue}, {12, blue}, {22, blue}, {27, field}, {32, field}})
            EXPECT_EQ(picture.pixel(x, 5), color) << x;
    }
}

TEST(PDFRasterizer, notesAreUprightOnRotatedPages)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Obj picture = document->createStream("0 0 1 rg 0 0 10 10 re f 1 0 0 rg 0 5 10 5 re f"); // the upper half is red
    picture.put("Subtype", Name{"Form"});
    picture.put("BBox", Rectangle2D(0, 0, 10, 10));
    const auto append = [&](AnnotType type, double x) {
        Annot annot = document->createAnnot(type, Rectangle2D::from(x, 0, 10, 10));
        annot.setAppearance(picture);
        page.appendAnnot(annot);
        return annot;
    };
    append(AnnotType::Text, 0);
    append(AnnotType::Square, 20);
    append(AnnotType::Stamp, 40).obj().put("F", 1 << 2 | 1 << 4); // the flags Print and NoRotate
    struct Case {
        PageRotation turn;
        Point2D top; // top of the note as seen by the user
        Point2D stamp; // lower left corner of the stamp, which rotates around its upper left corner
    };
    for (const auto& [turn, top, stamp] :
        {Case{PageRotation::None, {5, 8}, {40, 0}}, {PageRotation::Clockwise90, {1, 5}, {40, 10}},
            {PageRotation::Clockwise180, {5, 1}, {30, 10}}, {PageRotation::Clockwise270, {8, 5}, {30, 0}}}) {
        page.setRotation(turn);
        const Picture shown = draw(page, {0, 0, 100, 50});
        for (const Point2D& place : {Point2D(), stamp}) {
            EXPECT_EQ(shown.pixel(int(place.x + top.x), int(place.y + top.y)), red) << int(turn);
            EXPECT_EQ(shown.pixel(int(place.x + 9 - top.x), int(place.y + 9 - top.y)), blue) << int(turn);
        }
        EXPECT_EQ(shown.pixel(25, 8), red) << "other annotations turn with the page";
    }
    const Picture before = draw(page, {0, 0, 100, 50});
    page.flatten(page.annots());
    EXPECT_EQ(draw(page, {0, 0, 100, 50}).bytes, before.bytes);
}

TEST(PDFRasterizer, linksAreDrawnWithTheirBorder)
{
    struct Case {
        const char* name;
        std::function<void(Annot&)> change;
        const char *left, *below; // expected colors of the left and the lower border
    };
    constexpr const char* black = "000000ff";
    const Case cases[] = {
        {"usual", [](Annot&) {}, black, black},
        {"colour", [](Annot& link) { link.setColor(Color{1, 0, 0}); }, red, red},
        {"no width", [](Annot& link) { link.setBorderWidth(0); }, white, white},
        {"no colour", [](Annot& link) { link.obj().put("C", NewArray()); }, white, white},
        {"hidden", [](Annot& link) { link.obj().put("F", 2); }, white, white},
        {"underline", [](Annot& link) { link.obj().put("BS", NewDict()).put("S", Name{"U"}); }, white, black},
    };
    for (const Case& c : cases) {
        const auto document = PDFDoc::create();
        Page page = appendPage(*document);
        Annot link = document->createAnnot(AnnotType::Link, {10.5, 10.5, 40.5, 30.5});
        c.change(link);
        page.appendAnnot(link);
        const Picture picture = draw(page, {0, 0, 100, 50});
        EXPECT_EQ(picture.pixel(10, 20), c.left) << c.name;
        EXPECT_EQ(picture.pixel(25, 10), c.below) << c.name;
        EXPECT_EQ(picture.pixel(25, 20), white) << c.name;
    }
}

TEST(PDFRasterizer, contentAfterAnUnreadableImageIsDrawn)
{
    struct Case {
        const char *filter, *resource;
        int width;
    };
    for (const auto& [filter, resource, width] :
        {Case{"DCTDecode", "P", 10}, {"JPXDecode", "P", 10}, {"JPXDecode", "Inner", 10}, {"RunLengthDecode", "P", 0}}) {
        const auto document = PDFDoc::create();
        Obj picture = document->createStream("nothing like a picture");
        picture.put("Subtype", Name{"Image"});
        picture.put("Width", width);
        picture.put("Height", 10);
        picture.put("BitsPerComponent", 8);
        picture.put("ColorSpace", Name{"DeviceRGB"});
        picture.put("Filter", Name{filter});
        Obj form = document->createStream("/P Do 1 0 0 rg 0 0 .5 .5 re f");
        form.put("Subtype", Name{"Form"});
        form.put("BBox", Rectangle2D(0, 0, 1, 1));
        form.put("Resources", NewDict()).put("XObject", NewDict()).put("P", picture);
        const QByteArray content = "q 20 0 0 20 0 0 cm /" + QByteArray(resource) + " Do Q 0 0 1 rg 40 0 10 10 re f";
        const Page page = appendPage(*document, content);
        Obj names = page.obj().find("Resources").put("XObject", NewDict());
        names.put("P", picture);
        names.put("Inner", form);

        const auto opened = PDFDoc::open(document->saveToBuffer());
        const Picture shown = draw(opened->page(1), {0, 0, 100, 50});
        EXPECT_EQ(shown.pixel(45, 5), blue) << filter;
        EXPECT_EQ(shown.pixel(15, 15), white) << filter;
        EXPECT_EQ(shown.pixel(5, 5), resource == std::string("Inner") ? red : white) << filter;
    }
}

TEST(PDFRasterizer, aClipWithoutAPathHidesNothing)
{
    const auto document = PDFDoc::create();
    const Page page = appendPage(*document,
        "q W n 1 0 0 rg 0 0 10 10 re f Q q 0 0 30 10 re W n 0 0 1 rg 20 0 20 10 re f Q q 0 0 m W n 50 0 10 10 re f Q");
    const Picture picture = draw(page, {0, 0, 100, 50});
    for (const auto& [x, color] : {std::pair(5, red), {25, blue}, {35, white}, {55, white}})
        EXPECT_EQ(picture.pixel(x, 5), color) << x;
}

TEST(PDFRasterizer, changesAreVisibleInTheNextImage)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document, "1 0 0 rg 0 0 10 10 re f");
    const Rectangle2D all(0, 0, 100, 50);
    EXPECT_EQ(draw(page, all).pixel(25, 5), white);

    Annot mark = appendMark(page, {20, 0});
    EXPECT_EQ(draw(page, all).pixel(25, 5), blue);
    mark.setBounds({40, 0, 50, 10});
    EXPECT_EQ(draw(page, all).pixel(25, 5), white);
    EXPECT_EQ(draw(page, all).pixel(45, 5), blue);
    page.flatten({mark});
    PDFRasterizer withoutAnnotations;
    withoutAnnotations.setDrawAnnotations(false);
    EXPECT_EQ(draw(page, all, 1, std::move(withoutAnnotations)).pixel(45, 5), blue);
    EXPECT_EQ(draw(page, all).pixel(5, 5), red);
}

TEST(PDFRasterizer, drawingAMissingAppearanceDoesNotChangeTheDocument)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot ink = document->createAnnot(AnnotType::Ink, {0, 0, 100, 50});
    ink.setInkStrokes({{{0, 25}, {100, 25}}});
    ink.setColor(Color{0, 0, 1});
    ink.setBorderWidth(10);
    page.appendAnnot(ink);
    const quint64 revision = document->revision();
    EXPECT_EQ(draw(page, {0, 0, 100, 50}).pixel(50, 25), blue);
    EXPECT_EQ(document->revision(), revision);
    EXPECT_FALSE(ink.appearance());
}

// Some programs write annotations as direct objects, without an appearance stream.
TEST(PDFRasterizer, annotationsThatAreDirectObjectsAreDrawn)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot ink(page.obj().put("Annots", NewArray()).append(NewDict()));
    ink.obj().put("Subtype", Name{"Ink"});
    ink.obj().put("Rect", Rectangle2D(0, 0, 100, 50));
    ink.setInkStrokes({{{0, 25}, {100, 25}}});
    ink.setColor(Color{0, 0, 1});
    ink.setBorderWidth(10);
    page.appendAnnot(document->createAnnot(AnnotType::Link, {90, 40, 95, 45}));
    for (const double x : {0, 20}) {
        appendMark(page, {x, 0});
        const Picture picture = draw(page, {0, 0, 100, 50});
        EXPECT_EQ(picture.pixel(50, 25), blue);
        EXPECT_EQ(picture.pixel(int(x) + 5, 5), blue);
        EXPECT_FALSE(page.annots().front().obj().find("AP"));
    }
}

// MuPDF notices the damage while it reads the page, and repairs the file. After that, another object has the number of
// the check box.
TEST(PDFRasterizer, pageIsDrawnAlthoughItsRepairRemovesAField)
{
    QByteArray file = "%PDF-1.7\n";
    QByteArray table = "xref\n0 7\n0000000000 65535 f \n";
    const auto add = [&](int number, const QByteArray& content) {
        table += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(number) + " 0 obj\n" + content + "\nendobj\n";
    };
    add(1, "<</Type/Catalog/Pages 2 0 R>>");
    add(2, "<</Type/Pages/Count 1/Kids[3 0 R]>>");
    add(3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 50]/Resources 5 0 R/Contents 4 0 R/Annots[6 0 R]>>");
    add(4, "<</Length 27>>stream\n0 0 1 rg 0 0 100 50 re f  \nendstream");
    table += "0000000003 00000 n \n"; // wrong offset of the resources
    add(6, "<</Subtype/Widget/FT/Btn/AS 1/Rect[0 0 9 9]/AP<</N<</On 4 0 R>>>>>>");
    file += "5 0 obj\n<<>>\nendobj\n6 0 obj\n(no box)\nendobj\n";
    const QByteArray start = QByteArray::number(file.size());
    file += table + "trailer\n<</Size 7/Root 1 0 R>>\nstartxref\n" + start + "\n%%EOF\n";
    EXPECT_EQ(draw(PDFDoc::open(file)->page(1), {0, 0, 100, 50}).pixel(50, 25), blue);
}

// Users who print a form to sign it by hand need the line of the signature field, not the flag that MuPDF draws.
TEST(PDFRasterizer, signatureFieldIsDrawnWithItsOwnAppearance)
{
    for (const bool isNumbered : {true, false}) {
        const auto document = PDFDoc::create();
        Page page = appendPage(*document);
        const Value entries = isNumbered ? Value(document->createObject(NewDict())) : Value(NewDict());
        Annot field(page.obj().put("Annots", NewArray()).append(entries));
        field.obj().put("Subtype", Name{"Widget"});
        field.obj().put("FT", Name{"Sig"});
        field.obj().put("T", QByteArray("name"));
        field.obj().put("F", 4); // Print flag
        field.setBounds({0, 0, 100, 50});
        Obj drawing = document->createStream("0 0 1 rg 0 0 100 50 re f");
        drawing.put("BBox", Rectangle2D(0, 0, 100, 50));
        field.setAppearance(drawing);
        for (const bool isForPrinting : {false, true}) {
            PDFRasterizer rasterizer;
            rasterizer.setForPrinting(isForPrinting);
            EXPECT_EQ(draw(page, {0, 0, 100, 50}, 1, std::move(rasterizer)).pixel(50, 25), blue) << isNumbered;
        }
    }
}

// Many forms contain an appearance only for the checked state.
TEST(PDFRasterizer, uncheckedBoxIsDrawnWithItsBackground)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot box = document->createAnnot(AnnotType::Widget, {0, 0, 50, 50});
    box.obj().put("FT", Name{"Btn"});
    box.obj().put("T", QByteArray("agreed"));
    box.obj().put("MK", NewDict()).put("BG", std::vector<double>{0, 0, 1});
    box.obj().put("AP", NewDict()).put("N", NewDict()).put("Yes", document->createStream({}));
    box.obj().put("AS", Name{"Off"});
    page.appendAnnot(box);
    page.appendAnnot(document->createAnnot(AnnotType::Link, {90, 40, 95, 45}));
    EXPECT_EQ(draw(page, {0, 0, 100, 50}).pixel(25, 25), blue);
}

TEST(PDFRasterizer, signaturePlaceholderIsHiddenByASignature)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot field = document->createAnnot(AnnotType::Widget, {0, 0, 100, 50});
    field.obj().put("FT", Name{"Sig"});
    field.obj().put("T", QByteArray("name"));
    page.appendAnnot(field);
    const auto isBlank = [&](bool isForPrinting = false) {
        PDFRasterizer rasterizer;
        rasterizer.setForPrinting(isForPrinting);
        return draw(page, {0, 0, 100, 50}, 1, std::move(rasterizer)).bytes.count('\xFF') == 100 * 50 * 4;
    };
    EXPECT_FALSE(isBlank());
    ASSERT_TRUE(field.isPrinted());
    EXPECT_TRUE(isBlank(true));
    Annot note = document->createAnnot(AnnotType::Text, {40, 10, 60, 30}); // may ask the user to sign here
    note.setAppearance(document->createStream({}));
    page.appendAnnot(note);
    EXPECT_FALSE(isBlank());
    // Extends beyond the field, like most handwritten signatures.
    Annot ink = document->createAnnot(AnnotType::Ink, {40, 10, 120, 20});
    ink.setAppearance(document->createStream({}));
    page.appendAnnot(ink);
    EXPECT_TRUE(isBlank());
    page.removeAnnot(2);
    EXPECT_FALSE(isBlank());
    page.appendAnnot(ink);
    page.flatten({ink});
    EXPECT_TRUE(isBlank());
    field.obj().erase("AP");
    page.flatten({field});
    EXPECT_TRUE(isBlank());
}

TEST(PDFRasterizer, signaturePlaceholderIsAtTheStartOfTheLine)
{
    const struct {
        int turn;
        Rectangle2D field;
        Point2D start, end; // both ends of the signature line
    } cases[] = {
        {0, {0, 0, 100, 50}, {2, 48}, {97, 48}},
        {90, {0, 0, 50, 100}, {1, 2}, {1, 97}},
        {180, {0, 0, 100, 50}, {97, 1}, {2, 1}},
        {-90, {0, 0, 50, 100}, {48, 97}, {48, 2}},
    };
    for (const auto& [turn, bounds, start, end] : cases) {
        const auto document = PDFDoc::create();
        Page page = appendPage(*document);
        Annot field = document->createAnnot(AnnotType::Widget, bounds);
        field.obj().put("FT", Name{"Sig"});
        field.obj().put("T", QByteArray("name"));
        field.obj().put("MK", NewDict()).put("R", turn);
        page.appendAnnot(field);
        const Picture picture = draw(page, {0, 0, 100, 100});
        EXPECT_NE(picture.pixel(int(start.x), int(start.y)), white) << turn;
        EXPECT_EQ(picture.pixel(int(end.x), int(end.y)), white) << turn;
    }
}

// Users who fill in a form by hand flatten their ink before they send it. The fields remain, and are drawn above the
// page content.
TEST(PDFRasterizer, flattenedInkIsNotHiddenByTheFieldBelowIt)
{
    for (const char* const kind : {"Tx", "Ch", "Sig"}) {
        const auto document = PDFDoc::create();
        Page page = appendPage(*document);
        const Obj look = document->createObject(NewDict());
        Obj(look).put("BG", std::vector<double>{1, 0, 0});
        std::vector<Annot> fields;
        for (const double left : {0, 50}) {
            Annot field = document->createAnnot(AnnotType::Widget, {left, 0, left + 40, 50});
            field.obj().put("FT", Name{kind});
            field.obj().put("T", QByteArray::number(left));
            field.obj().put("MK", look);
            page.appendAnnot(field);
            if (kind != std::string("Sig"))
                field.field().refreshAppearance();
            fields.push_back(field);
        }
        const Annot mark = appendMark(page, {20, 0});
        page.flatten({mark});
        EXPECT_EQ(page.annotCount(), 2);
        const Picture picture = draw(page, {0, 0, 100, 50});
        EXPECT_EQ(picture.pixel(25, 5), blue) << kind;
        EXPECT_EQ(picture.pixel(35, 5), red) << kind;
        // Other viewers fill an unsigned signature field with its /BG, which would hide the ink.
        EXPECT_FALSE(fields[0].obj().find("MK").find("BG")) << kind;
        EXPECT_TRUE(fields[1].obj().find("MK").find("BG")) << kind;
    }
}

// Scripts of other programs format a value of 1234.5 as "1,234.50".
TEST(PDFRasterizer, flatteningInkKeepsTheFormattedTextOfAField)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot field = document->createAnnot(AnnotType::Widget, {0, 0, 40, 50});
    field.obj().put("FT", Name{"Tx"});
    field.obj().put("T", QByteArray("sum"));
    field.obj().put("MK", NewDict()).put("BG", std::vector<double>{1, 0, 0});
    Obj drawing = document->createStream("q 1 0 0 rg 0 0 40 50 re f Q /Tx BMC 1 1 1 rg 0 0 10 10 re f EMC");
    drawing.put("BBox", Rectangle2D(0, 0, 40, 50));
    field.setAppearance(drawing);
    page.appendAnnot(field);
    page.flatten({appendMark(page, {20, 0})});
    const Picture picture = draw(page, {0, 0, 100, 50});
    EXPECT_EQ(picture.pixel(5, 5), white);
    EXPECT_EQ(picture.pixel(25, 5), blue);
    EXPECT_EQ(picture.pixel(35, 5), red);
}

// The size of the waves below a text depends on its height, which may be 0.
TEST(PDFRasterizer, squigglyUnderlineWithoutHeightDoesNotHang)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot flat = document->createAnnot(AnnotType::Squiggly, {0, 0, 100, 50});
    flat.setQuads({{{0, 10}, {100, 10}, {0, 10}, {100, 10}}});
    page.appendAnnot(flat);
    Annot sound = document->createAnnot(AnnotType::Highlight, {0, 0, 100, 50});
    sound.setQuads({{{0, 50}, {100, 50}, {0, 20}, {100, 20}}});
    sound.setColor(Color{0, 0, 1});
    page.appendAnnot(sound);
    const quint64 revision = document->revision();
    EXPECT_EQ(draw(page, {0, 0, 100, 50}).pixel(50, 35), blue);
    EXPECT_EQ(flat.quads().size(), 1u);
    EXPECT_EQ(document->revision(), revision);
}

// MuPDF draws each comb cell, even if it has no width.
TEST(PDFRasterizer, fieldWithTwoBillionCellsDoesNotHang)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document);
    Annot field = document->createAnnot(AnnotType::Widget, {0, 0, 100, 50});
    field.obj().put("FT", Name{"Tx"});
    field.obj().put("T", QByteArray("name"));
    field.obj().put("Ff", 1 << 24);
    field.obj().put("MaxLen", 2'000'000'000);
    field.obj().put("V", QByteArray("MMM"));
    page.appendAnnot(field);
    const auto isBlank = [&] { return draw(page, {0, 0, 100, 50}).bytes.count('\xFF') == 100 * 50 * 4; };
    EXPECT_FALSE(isBlank());
    field.field().refreshAppearance();
    EXPECT_FALSE(isBlank());
    EXPECT_EQ(field.obj().find("Ff").asInt(), 1 << 24);
}

// A damaged image may request any amount of memory.
TEST(PDFRasterizer, excessiveMemoryAllocationFails)
{
    const auto allocate = [](fz_context* context) { fz_free(context, fz_malloc(context, std::size_t(3) << 30)); };
    EXPECT_THROW(inner::call(allocate), EngineError);
}

// MuPDF's cache finds objects by their content, even if they belong to another document.
TEST(PDFRasterizer, documentsWithTheSameGradientDoNotDisturbEachOther)
{
    const auto newDocument = [](int furtherObjects) {
        const auto document = PDFDoc::create();
        for (int i = 0; i < furtherObjects; ++i)
            document->catalog().put(("Further" + QByteArray::number(i)).constData(), document->createObject(NewDict()));
        Obj shading = document->createObject(NewDict());
        shading.put("ShadingType", 2);
        shading.put("ColorSpace", Name{"DeviceRGB"});
        shading.put("Coords", std::vector<double>{0, 0, 100, 0});
        Obj function = shading.put("Function", NewDict());
        function.put("FunctionType", 2);
        function.put("Domain", std::vector<double>{0, 1});
        function.put("C0", std::vector<double>{1, 0, 0});
        function.put("C1", std::vector<double>{0, 0, 1});
        function.put("N", 1);
        Page page = appendPage(*document, "/S sh");
        page.obj().find("Resources").put("Shading", NewDict()).put("S", shading);
        return document;
    };
    const auto small = newDocument(0);
    const auto large = newDocument(50);
    for (const auto& document : {small, large}) {
        const Picture picture = draw(document->page(1), {0, 0, 100, 50});
        EXPECT_EQ(picture.pixel(0, 0), red);
        EXPECT_NE(picture.pixel(99, 0), red);
        EXPECT_NE(picture.pixel(99, 0), white);
    }
}

TEST(PDFRasterizer, cachedPageIsDrawnWhileTheDocumentIsLocked)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document, "1 0 0 rg 0 0 10 10 re f");
    draw(page, {0, 0, 100, 50});
    const std::lock_guard saving(document->mutex());
    std::thread([&] { EXPECT_EQ(draw(page, {0, 0, 10, 10}).pixel(0, 0), red); }).join();
}

// The viewer first draws a small image of the page without caching.
TEST(PDFRasterizer, pageThatIsSlowToReadIsReadOnce)
{
    const auto document = PDFDoc::create();
    const Page page = appendPage(*document, heavyContent(200'000) + "1 0 0 rg 0 0 10 10 re f");
    PDFRasterizer rasterizer;
    rasterizer.setCaching(false);
    draw(page, {0, 0, 100, 50}, 0.1, std::move(rasterizer));
    const std::lock_guard saving(document->mutex());
    std::thread([&] { EXPECT_EQ(draw(page, {0, 0, 10, 10}).pixel(0, 0), red); }).join();
}

TEST(PDFRasterizer, tilesDrawnByManyThreadsMatchTheWholePage)
{
    const auto document = PDFDoc::create();
    // So many elements that each row of tiles gets its own display list.
    const QByteArray elsewhere = QByteArray("0 -9 m 1 -9 l S\n").repeated(10'000);
    const Page page = appendPage(*document, elsewhere + heavyContent(2000) + "BT ET 1 0 0 rg 20 20 60 10 re f");
    appendMark(page, {45, 20});
    const Picture whole = draw(page, {0, 0, 100, 50}, 4);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&, i] {
            for (int round = 0; round < 5; ++round) {
                const int x = 50 * (i % 2 + 0);
                const int y = 10 * (i / 2);
                const Picture cell = draw(page, Rectangle2D::from(x, y, 50, 10), 4);
                int worst = 0;
                for (int row = 0; row < cell.height; ++row)
                    for (int column = 0; column < 800; ++column) {
                        const uchar inWhole = uchar(whole.bytes[((y * 4 + row) * 400 + x * 4) * 4 + column]);
                        worst = std::max(worst, std::abs(inWhole - uchar(cell.bytes[row * 800 + column])));
                    }
                EXPECT_LE(worst, 8) << "cell " << i;
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}

TEST(PDFRasterizer, aCancelledPageReturnsAtOnceAndTheNextOneIsDrawn)
{
    const auto document = PDFDoc::create();
    const Page heavy = appendPage(*document, heavyContent(200'000));
    const Page light = appendPage(*document, "1 0 0 rg 0 0 10 10 re f");
    PDFRasterizer rasterizer;
    const auto drawHeavy = [&] {
        Picture picture(2000, 1000);
        return rasterizer.rasterize(
            heavy, picture.data(), 2000, 1000, 8000, Matrix2D::createScale(20), {0, 0, 100, 50});
    };
    // Cancels while the page is read, and then, with a page that was read before, while it is drawn.
    for (const bool isKnown : {false, true}) {
        if (isKnown)
            draw(heavy, {0, 0, 1, 1});
        QElapsedTimer sinceCancel;
        std::thread other([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            sinceCancel.start();
            rasterizer.setCancel(true);
        });
        EXPECT_FALSE(drawHeavy());
        other.join();
        EXPECT_LT(sinceCancel.elapsed(), 1000); // with sanitizers, drawing the whole image takes many seconds
        rasterizer.setCancel(false);
    }
    EXPECT_EQ(draw(light, {0, 0, 10, 10}, 1, std::move(rasterizer)).pixel(0, 0), red);
}

// A glyph of the font /Outer contains text in the font /Inner. The glyphs of /Inner are filled with a pattern that
// contains the glyph of /Outer again. MuPDF stops such a recursion only when the stack is full, and then continues with
// the next of countless branches.
TEST(PDFRasterizer, recursiveContentDoesNotHang)
{
    const auto document = PDFDoc::create();
    Obj helvetica = document->createObject(NewDict());
    helvetica.put("Type", Name{"Font"});
    helvetica.put("Subtype", Name{"Type1"});
    helvetica.put("BaseFont", Name{"Helvetica"});
    const auto newFont = [&](double scale, const char* glyph) {
        Obj font = document->createObject(NewDict());
        font.put("Type", Name{"Font"});
        font.put("Subtype", Name{"Type3"});
        font.put("FontBBox", Rectangle2D(0, 0, 750, 750));
        font.put("FontMatrix", Matrix2D::createScale(scale));
        font.put("FirstChar", 97);
        font.put("LastChar", 97);
        font.put("Widths", std::vector<double>{900});
        Obj differences = font.put("Encoding", NewDict()).put("Differences", NewArray());
        differences.append(97);
        differences.append(Name{"a"});
        font.put("CharProcs", NewDict()).put("a", document->createStream(glyph));
        return font;
    };
    Obj outer = newFont(0.01, "1000 0 d0 0 0 750 750 re s BT /Inner 50 Tf (aaa) Tj ET");
    Obj innerFont = newFont(0.004, "900 0 d0 /Pattern cs /P scn BT /H 60 Tf 30 0 0 30 15 15 Tm (ab) Tj ET");
    Obj pattern = document->createStream("BT /Outer 4 Tf 10 0 0 10 1 1 Tm (a) Tj ET");
    pattern.put("PatternType", 1);
    pattern.put("PaintType", 1);
    pattern.put("TilingType", 2);
    pattern.put("BBox", Rectangle2D(0, 0, 60, 60));
    pattern.put("XStep", 55);
    pattern.put("YStep", 32);
    outer.put("Resources", NewDict()).put("Font", NewDict()).put("Inner", innerFont);
    Obj ofInner = innerFont.put("Resources", NewDict());
    ofInner.put("Font", NewDict()).put("H", helvetica);
    ofInner.put("Pattern", NewDict()).put("P", pattern);
    pattern.put("Resources", NewDict()).put("Font", NewDict()).put("Outer", outer);

    appendPage(*document, "1 0 0 rg 0 0 10 10 re f BT /Outer 20 Tf 20 20 Td (a) Tj ET")
        .obj()
        .find("Resources")
        .put("Font", NewDict())
        .put("Outer", outer);
    const auto opened = PDFDoc::open(document->saveToBuffer());
    // Draws the page at several stack depths, because they determine whether the last branches fail at once or
    // continue.
    const std::function<void(int)> drawAtDepth = [&](int depth) {
        if (depth > 0) {
            inner::call([&](fz_context*) { drawAtDepth(depth - 1); });
            return;
        }
        PDFRasterizer rasterizer;
        rasterizer.setCaching(false);
        EXPECT_EQ(draw(opened->page(1), {0, 0, 100, 50}, 1, std::move(rasterizer)).pixel(5, 5), red);
    };
    for (int depth = 0; depth < 9; ++depth)
        drawAtDepth(depth);
}

TEST(PDFDraw, picturesAreUprightFitTheSizeAndCanBeInverted)
{
    const auto document = PDFDoc::create();
    Page page = appendPage(*document, "1 0 0 rg 0 0 20 20 re f");
    PDFDraw draw;
    const QImage upright = QImage::fromData(draw.toPng(page, 200, 200));
    EXPECT_EQ(upright.size(), QSize(200, 100));
    EXPECT_EQ(upright.pixelColor(5, 95), QColor(Qt::red));
    EXPECT_EQ(upright.pixelColor(5, 5), QColor(Qt::white));

    page.setRotation(PageRotation::Clockwise90);
    draw.setInverted(true);
    const QImage turned = QImage::fromData(draw.toPng(page, 200, 200));
    EXPECT_EQ(turned.size(), QSize(100, 200));
    EXPECT_EQ(turned.pixelColor(5, 5), QColor(Qt::cyan));
    EXPECT_EQ(turned.pixelColor(95, 195), QColor(Qt::black));
}
