#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <document/PageStructureArgs.h>
#include <engine/ElementReader.h>
#include <pdf/PdfService.h>
#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <support/Poppler.h>
#include <support/Qpdf.h>
#include <support/Samples.h>

namespace {

class PdfServiceTest : public PdfTest {
protected:
    PdfService _service;
};

// Returns the elements of a new page. All of them are in one form XObject.
std::vector<rudu::Element> background(const rudu::Page& page)
{
    const auto forms = rudu::ElementReader(page).elements();
    return forms.size() == 1 ? rudu::ElementReader(forms.front().form).elements() : std::vector<rudu::Element>();
}

TEST_F(PdfServiceTest, documentWithABackgroundColorIsCreated)
{
    const auto target = file("a.pdf");
    await(_service.createPdf(target, "Plans", "Zoë", 3, PaperSize(PageType::A4), ColorComponents(0xFFFFCC00)));
    qpdf::expectValid(target->content());

    const auto engine = rudu::PDFDoc::open(target->content());
    ASSERT_EQ(engine->pageCount(), 3);
    for (int number = 1; number <= 3; ++number) {
        const rudu::Page page = engine->page(number);
        EXPECT_EQ(page.mediaBox(), Rectangle2D(0, 0, 595, 842));
        const auto elements = background(page);
        ASSERT_EQ(elements.size(), 1);
        EXPECT_TRUE(elements[0].isFilled);
        EXPECT_EQ(elements[0].path.figures[0].computeBounds(0), Rectangle2D(0, 0, 595, 842));
        const rudu::Color color = elements[0].state.fillColor;
        EXPECT_EQ(ColorComponents::fromValues(color.red, color.green, color.blue), ColorComponents(0xFFFFCC00));
    }
    const rudu::Obj info = engine->info();
    EXPECT_EQ(info.find("Producer").asText(), "Quillmark PDF");
    EXPECT_EQ(info.find("Creator").asText(), "Quillmark PDF");
    EXPECT_EQ(info.find("Title").asText(), "Plans");
    EXPECT_EQ(info.find("Author").asText(), "Zoë");
    EXPECT_EQ(info.find("CreationDate").asDate(), info.find("ModDate").asDate());
}

TEST_F(PdfServiceTest, whitePagesHaveNoContent)
{
    for (const ColorComponents color : {0xFFFFFFFFu, 0x00123456u}) {
        const auto target = file("a.pdf");
        await(_service.createPdf(target, {}, {}, 1, PaperSize(PageType::A4), color));
        EXPECT_TRUE(rudu::ElementReader(rudu::PDFDoc::open(target->content())->page(1)).elements().empty());
    }
}

TEST_F(PdfServiceTest, patternIsDrawnOnEachPage)
{
    const auto target = file("a.pdf");
    await(_service.createPdf(target, {}, {}, 2, PaperSize(PageType::A4), PageOverlayMode::Notebook));
    const auto engine = rudu::PDFDoc::open(target->content());
    EXPECT_FALSE(background(engine->page(1)).empty());
    EXPECT_EQ(background(engine->page(1)).size(), background(engine->page(2)).size());
    qpdf::expectValid(target->content());

    await(_service.createPdf(target, {}, {}, 1, PaperSize(PageType::A4), PageOverlayMode::None));
    EXPECT_TRUE(background(rudu::PDFDoc::open(target->content())->page(1)).empty());
}

TEST_F(PdfServiceTest, imageBecomesPages)
{
    QImage image(960, 480, QImage::Format_RGB32);
    image.fill(Qt::red);
    QBuffer png;
    image.save(&png, "PNG");
    const auto target = file("a.pdf");
    await(_service.createPdfFromImage(file("a.png", png.data()), {}, {}, 3, target));
    qpdf::expectValid(target->content());
    const auto engine = rudu::PDFDoc::open(target->content());
    ASSERT_EQ(engine->pageCount(), 3);
    EXPECT_EQ(engine->page(3).mediaBox(), Rectangle2D(0, 0, 720, 360));
    const auto elements = background(engine->page(3));
    ASSERT_EQ(elements.size(), 1);
    EXPECT_EQ(elements[0].state.transform, Matrix2D::createScale(720, 360));

    // Large images are reduced to the length of A3, because a photo of 12 megapixels would be a meter wide at 96 dpi.
    // Long screenshots keep at least the width of A4, unless they would exceed the maximum of 14,400 points.
    const std::pair<QSize, Dimensions> large[] = {
        {{2000, 1500}, {1191, 893.25}}, {{1200, 9000}, {595, 4462.5}}, {{100, 20000}, {72, 14400}}};
    for (const auto& [pixels, page] : large) {
        QBuffer photo;
        image.scaled(pixels).save(&photo, "PNG");
        const auto created = file("large.pdf");
        await(_service.createPdfFromImage(file("photo.png", photo.data()), {}, {}, 1, created));
        const Rectangle2D box = rudu::PDFDoc::open(created->content())->page(1).mediaBox();
        EXPECT_NEAR(box.width(), page.width(), 0.01);
        EXPECT_NEAR(box.height(), page.height(), 0.01);
    }

    EXPECT_THROW(await(_service.createPdfFromImage(file("b.png", "no picture"), {}, {}, 1, target)), Error);
    EXPECT_EQ(rudu::PDFDoc::open(target->content())->pageCount(), 3);
}

TEST_F(PdfServiceTest, photoBecomesAnUprightPage)
{
    QImage image(96, 48, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter(&image).fillRect(0, 24, 48, 24, Qt::red);
    QBuffer png;
    image.save(&png, "PNG");
    const auto photo = file("a.png", png.data());
    photo->imageProperties.orientation = PhotoOrientation::Rotate270;
    const auto target = file("a.pdf");
    await(_service.createPdfFromImage(photo, {}, {}, 1, target));
    EXPECT_EQ(rudu::PDFDoc::open(target->content())->page(1).mediaBox(), Rectangle2D(0, 0, 36, 72));
    const QImage shown = poppler::draw(target->content());
    EXPECT_EQ(shown.pixelColor(shown.width() / 4, shown.height() / 4), Qt::red);
    EXPECT_EQ(shown.pixelColor(shown.width() / 4, shown.height() * 3 / 4), Qt::white);
}

// The CMYK values are inverted, as in most CMYK JPEG files.
TEST_F(PdfServiceTest, cmykImageKeepsItsColors)
{
    const auto target = file("a.pdf");
    await(_service.createPdfFromImage(file("a.jpg", sample("four-inks.jpg")), {}, {}, 1, target)); // the image is red
    const QColor shown = poppler::draw(target->content()).pixel(2, 2);
    EXPECT_GT(shown.red(), 200);
    EXPECT_LT(shown.green(), 80);
    EXPECT_LT(shown.blue(), 80);
}

TEST_F(PdfServiceTest, metadataOfPhotosIsRemoved)
{
    const QByteArray picture = sample("four-inks.jpg");
    const auto note = [](char mark, const QByteArray& text) {
        return QByteArray("\xFF") + mark + '\0' + char(text.size() + 2) + text;
    };
    const QByteArray photo = picture.first(2) + note('\xE1', "Exif at home") + note('\xFE', "at home")
        + picture.sliced(2) + "a film at home";
    const auto target = file("a.pdf");
    await(_service.createPdfFromImage(file("a.jpg", photo), {}, {}, 1, target));
    EXPECT_TRUE(target->content().contains(picture));
    EXPECT_FALSE(target->content().contains("at home"));
}

// The horizontal resolution of this fax is twice the vertical one.
TEST_F(PdfServiceTest, faxKeepsItsPagesAndAspectRatio)
{
    const auto target = file("a.pdf");
    await(_service.createPdfFromImage(file("a.tif", sample("two-faxes.tif")), {}, {}, 1, target));
    qpdf::expectValid(target->content());
    EXPECT_LT(target->content().size(), 5000);
    const auto engine = rudu::PDFDoc::open(target->content());
    ASSERT_EQ(engine->pageCount(), 2);
    for (const int number : {1, 2}) { // on page 1, the left half is black, on page 2 the right half
        EXPECT_EQ(engine->page(number).mediaBox(), Rectangle2D(0, 0, 144, 72));
        const QImage shown = poppler::draw(target->content(), number);
        EXPECT_EQ(qGray(shown.pixel(shown.width() / 4, shown.height() / 2)) < 128, number == 1);
        EXPECT_EQ(qGray(shown.pixel(shown.width() * 3 / 4, shown.height() / 2)) < 128, number == 2);
    }
}

// The first page has a lossless compression, the second one is a JPEG image.
TEST_F(PdfServiceTest, scansKeepTheirCompression)
{
    const auto target = file("a.pdf");
    await(_service.createPdfFromImage(file("a.tif", sample("two-scans.tif")), {}, {}, 1, target));
    qpdf::expectValid(target->content());
    EXPECT_EQ(target->content().count("/DCTDecode"), 1);
    EXPECT_EQ(rudu::PDFDoc::open(target->content())->page(2).mediaBox(), Rectangle2D(0, 0, 24, 24));
    EXPECT_EQ(QColor(poppler::draw(target->content(), 1).pixel(2, 2)), QColor(0, 192, 0));
    const QColor shown = poppler::draw(target->content(), 2).pixel(2, 2);
    EXPECT_NEAR(shown.red(), 224, 4);
    EXPECT_NEAR(shown.blue(), 32, 4);
}

TEST_F(PdfServiceTest, thumbnailsAreWrittenToFiles)
{
    const auto source = file("a.pdf", numberedPdf(2));
    std::vector<std::shared_ptr<DiskFile>> pictures;
    const auto create = [&](Dimensions size) -> Task<std::shared_ptr<IFile>> {
        pictures.push_back(file(QString::number(size.width()) + ".png"));
        co_return pictures.back();
    };
    await(_service.createThumbnails(source, 2, {{100, 400}, {50, 50}}, create));
    ASSERT_EQ(pictures.size(), 2);
    EXPECT_EQ(QImage::fromData(pictures[0]->content()).size(), QSize(100, 133));
    EXPECT_EQ(QImage::fromData(pictures[1]->content()).size(), QSize(38, 50));

    EXPECT_THROW(await(_service.createThumbnails(source, 0, {{50, 50}}, create)), ArgumentError);
    EXPECT_THROW(await(_service.createThumbnails(source, 1, {{50, 50}}, {})), MissingArgumentError);
    const auto locked = file("b.pdf", qpdf::encrypted(numberedPdf(1), "secret", "owner"));
    await(_service.createThumbnails(locked, 1, {{50, 50}}, create));
    EXPECT_EQ(pictures.size(), 2);
}

TEST_F(PdfServiceTest, documentIsBuiltFromPagesOfOtherDocuments)
{
    const auto first = numberedDocument(5);
    const auto second = open("b.pdf", numberedPdf(2));
    second->rotatePages(PagesRotateArgs({2}, PageRotation::Clockwise270, RotationDirection::Clockwise));
    BuildDocumentsData data;
    data.runs = {{first, {{5}, {2, PageRotation::Clockwise90}, {5}}}, {nullptr, {{1}}},
        {second, {{2, PageRotation::Clockwise90}, {1}}}};

    std::vector<int> progress;
    const auto target = file("c.pdf");
    await(
        _service.buildDocument(target, "All", {}, data, {}, [&](double percent) { progress.push_back(int(percent)); }));
    const auto built = await(PdfRuduDocument::open(target, true, nullptr));
    EXPECT_EQ(pageOrder(built), (std::vector{5, 2, 5, 2, 1}));
    EXPECT_EQ(built->getPage(2)->rotation(), PageRotation::Clockwise90);
    EXPECT_EQ(built->getPage(4)->rotation(), PageRotation::None);
    EXPECT_EQ(second->getPage(2)->rotation(), PageRotation::Clockwise270);
    EXPECT_EQ(progress, (std::vector{16, 33, 50, 66, 83, 100}));
    qpdf::expectValid(target->content());
}

TEST_F(PdfServiceTest, cancelledBuildWritesNothing)
{
    std::stop_source stop;
    const BuildDocumentsData data{{{numberedDocument(3), {{1}, {2}, {3}}}}};
    const auto target = file("b.pdf");
    EXPECT_THROW(
        await(_service.buildDocument(target, {}, {}, data, stop.get_token(), [&](double) { stop.request_stop(); })),
        CanceledError);
    EXPECT_FALSE(QFileInfo::exists(target->path()));
}

} // namespace
