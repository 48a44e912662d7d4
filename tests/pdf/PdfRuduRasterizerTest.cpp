#include "PdfFixture.h"

#include <document/IPdfPage.h>
#include <document/PageStructureArgs.h>
#include <pdf/PdfRuduRasterizer.h>

namespace {

class PdfRuduRasterizerTest : public PdfTest {
protected:
    Task<ImageContent> draw(const Rectangle2D& piece, double scale, std::stop_token token = {})
    {
        return _rasterizer.rasterize(_document->getPage(1), piece, scale, true, false, std::move(token));
    }

    std::shared_ptr<PdfRuduDocument> _document = numberedDocument(2);
    PdfRuduRasterizer _rasterizer{2};
};

TEST_F(PdfRuduRasterizerTest, imageCoversTheRequestedArea)
{
    const struct {
        Rectangle2D piece;
        double scale;
        quint32 width, height;
    } cases[] = {
        {{0, 0, 100, 50}, 1.5, 150, 75},
        {{5, 5, 15.2, 15}, 1, 11, 10},
        {{0, 0, 256 / 1.1, 256 / 1.1}, 1.1, 256, 256}, // a rounding error must not add a pixel
        {{601, 0, 611, 10}, 1, 10, 10}, // adjacent to the page, but outside of it
        {{5, 5, 5, 15}, 1, 0, 0},
        {{5, 5, 15, 15}, 0.01, 1, 1},
    };
    for (const auto& expected : cases) {
        const ImageContent picture = await(draw(expected.piece, expected.scale));
        EXPECT_EQ(picture.width, expected.width);
        EXPECT_EQ(picture.height, expected.height);
        EXPECT_EQ(picture.stride, expected.width * 4);
        EXPECT_EQ(picture.data.size(), expected.width * expected.height * 4);
    }
    EXPECT_THROW(await(draw({700, 0, 710, 10}, 1)), ArgumentOutOfRangeError);
}

TEST_F(PdfRuduRasterizerTest, lowerRowsAndBlueComeFirst)
{
    _document->edit([](rudu::PDFDoc& engine, auto&) {
        engine.page(1).obj().put("Contents", engine.createStream("0 0 1 rg 10 10 10 10 re f"));
    });
    const QByteArray pixels = await(draw({10, 19, 11, 21}, 1)).data;
    EXPECT_EQ(pixels,
        QByteArray::fromHex("FF0000FF"
                            "FFFFFFFF"));
}

TEST_F(PdfRuduRasterizerTest, canceledTasksReleaseTheirSlots)
{
    std::stop_source stop;
    std::vector<Task<ImageContent>> pictures;
    {
        const BusyEngine busy(_document);
        for (int i = 0; i < 5; ++i)
            pictures.push_back(draw({0, 0, 10, 10}, 1, stop.get_token()));
        stop.request_stop();
    }
    for (const auto& picture : pictures)
        EXPECT_THROW(await(picture), CanceledError);
    EXPECT_EQ(await(draw({0, 0, 10, 10}, 1)).width, 10);
}

TEST_F(PdfRuduRasterizerTest, drawingADeletedPageIsCanceled)
{
    const auto page = _document->getPage(1);
    _document->deletePages(PagesDeleteArgs({1}));
    EXPECT_THROW(await(_rasterizer.rasterize(page, {0, 0, 10, 10}, 1, true, false, {})), CanceledError);
}

} // namespace
