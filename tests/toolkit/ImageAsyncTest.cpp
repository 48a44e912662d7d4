#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <support/Await.h>
#include <support/Desk.h>
#include <support/Photo.h>
#include <toolkit/ImageAsync.h>

namespace {

QByteArray pictureFile(const Dimensions& size, const QColor& color)
{
    QImage image(int(size.width()), int(size.height()), QImage::Format_RGB32);
    image.fill(color);
    QBuffer file;
    image.save(&file, "PNG");
    return file.data();
}

Task<QByteArray> ready(QByteArray file)
{
    co_return file;
}

class ImageAsyncTest : public testing::Test {
protected:
    // Records the requested sizes, and returns an image immediately, or after the test has completed `gate`.
    CreateImageHandler painter(QColor color = Qt::red)
    {
        return [this, color](Dimensions size, std::stop_token) -> Task<QByteArray> {
            asked.push_back(size.toString());
            return paint(this, size, color);
        };
    }
    static Task<QByteArray> paint(ImageAsyncTest* test, Dimensions size, QColor color)
    {
        if (const auto gate = test->gate)
            co_await gate->task();
        co_return pictureFile(size, color);
    }
    bool waitToLoad(const ImageAsync& image)
    {
        return waitUntil([&] { return image.loadingState() == LoadingState::LoadSuccessful; });
    }
    QColor shownAt(int x, int y) { return desk.window.grabWindow().pixelColor(x, y); }

    std::vector<QString> asked;
    std::shared_ptr<TaskSource<>> gate;
    Desk desk;
    ImageAsync& image = desk.add<ImageAsync>({0, 0, 40, 60});
};

QString text(int width, int height)
{
    return Dimensions(width, height).toString();
}

} // namespace

TEST_F(ImageAsyncTest, isRequestedWhenTheSizeNoLongerChanges)
{
    image.setImageHandler(painter());
    ASSERT_TRUE(waitToLoad(image));
    EXPECT_EQ(shownAt(20, 30), QColor(Qt::red));
    EXPECT_EQ(image.actualPixelWidth(), 40);

    image.setProperty("updateDelay", 50);
    image.setWidth(50);
    image.setWidth(80);
    EXPECT_TRUE(waitUntil([&] { return image.actualPixelWidth() == 80; }));
    image.setWidth(50);
    image.setWidth(80); // restores the size within the update delay
    QTest::qWait(100);
    EXPECT_EQ(asked, (std::vector{text(40, 60), text(80, 60)}));

    auto* const window = image.parentItem();
    image.setParentItem(nullptr);
    image.setParentItem(window);
    EXPECT_TRUE(waitUntil([&] { return asked.size() == 3; }));
}

TEST_F(ImageAsyncTest, showsLargePhotosUpright)
{
    QImage photo(900, 600, QImage::Format_RGB32);
    photo.fill(Qt::blue);
    QPainter(&photo).fillRect(0, 0, 450, 600, Qt::red);
    const QByteArray file = rotatedPhoto(photo);
    const int usual = QImageReader::allocationLimit();
    QImageReader::setAllocationLimit(1); // 1 MB; the photo needs two
    image.setStretch(ImageAsync::Uniform);
    image.setImageHandler([&](Dimensions, std::stop_token) { return ready(file); });
    const bool isLoaded = waitToLoad(image);
    QImageReader::setAllocationLimit(usual);
    ASSERT_TRUE(isLoaded);
    EXPECT_LT(shownAt(20, 10).blue(), 5); // red, not the white background
    EXPECT_LT(shownAt(20, 50).red(), 5);
}

TEST_F(ImageAsyncTest, isNotRequestedWhileInvisible)
{
    image.setImageHandler(painter(Qt::red));
    ASSERT_TRUE(waitToLoad(image));
    image.setVisible(false);
    for (int change = 0; change < 3; ++change) {
        image.setImageHandler(painter(Qt::blue));
        QTest::qWait(20);
    }
    EXPECT_EQ(asked.size(), 1);
    image.setVisible(true);
    EXPECT_TRUE(waitUntil([&] { return shownAt(20, 30) == QColor(Qt::blue); }));
    EXPECT_EQ(asked.size(), 2);
}

TEST_F(ImageAsyncTest, recycledItemDoesNotShowThePreviousImage)
{
    QObject first;
    QObject second;
    image.setProperty("updateDelay", 10'000); // the first image of each subject must not be delayed
    image.setSubject(&first);
    image.setImageHandler(painter(Qt::red));
    ASSERT_TRUE(waitToLoad(image));

    gate = std::make_shared<TaskSource<>>();
    image.setSubject(&second);
    image.setImageHandler(painter(Qt::blue));
    EXPECT_EQ(image.loadingState(), LoadingState::Loading);
    EXPECT_EQ(shownAt(20, 30), QColor(Qt::white));
    gate->complete();
    ASSERT_TRUE(waitToLoad(image));
    EXPECT_EQ(shownAt(20, 30), QColor(Qt::blue));
}

TEST_F(ImageAsyncTest, isEmptyWithoutAValidImage)
{
    const auto answering = [](const QByteArray& file) {
        return [file](Dimensions, std::stop_token) { return ready(file); };
    };
    const CreateImageHandler handlers[]{nullptr, answering({}), answering("no picture"),
        [](Dimensions, std::stop_token) -> Task<QByteArray> { throw StorageError("gone"); }};
    for (const auto& handler : handlers) {
        image.setImageHandler(painter());
        ASSERT_TRUE(waitToLoad(image));
        image.setImageHandler(handler);
        EXPECT_TRUE(waitUntil([&] { return image.loadingState() == LoadingState::Empty; }));
        EXPECT_EQ(shownAt(20, 30), QColor(Qt::white));
    }
}

TEST_F(ImageAsyncTest, atMostAHundredAreCreatedAtOnce)
{
    gate = std::make_shared<TaskSource<>>();
    std::vector<ImageAsync*> images;
    for (int i = 0; i < 102; ++i) {
        images.push_back(&desk.add<ImageAsync>({0, 0, 4, 4}));
        images.back()->setImageHandler(painter());
    }
    images[100]->setImageHandler(nullptr); // removes the image from the queue
    EXPECT_TRUE(waitUntil([&] { return asked.size() >= 100; }));
    QTest::qWait(20);
    EXPECT_EQ(asked.size(), 100);
    images[50]->setImageHandler(nullptr); // makes room for the next one, even though its image never arrives
    EXPECT_TRUE(waitUntil([&] { return asked.size() == 101; }));
    gate->complete();
    EXPECT_TRUE(waitToLoad(*images[101]));
}

TEST_F(ImageAsyncTest, followsTheStretchMode)
{
    const CreateImageHandler wide = [](Dimensions, std::stop_token) { return ready(pictureFile({80, 40}, Qt::red)); };
    image.setSize({40, 40});
    image.setImageHandler(wide);
    ASSERT_TRUE(waitToLoad(image));
    struct Case {
        ImageAsync::Stretch stretch;
        QColor atTop;
    };
    for (const auto& [stretch, atTop] : {Case{ImageAsync::None, Qt::red}, Case{ImageAsync::Fill, Qt::red},
             Case{ImageAsync::Uniform, Qt::white}, Case{ImageAsync::UniformToFill, Qt::red}}) {
        image.setStretch(stretch);
        EXPECT_EQ(shownAt(20, 3), atTop) << stretch;
        EXPECT_EQ(shownAt(20, 20), QColor(Qt::red)) << stretch;
        EXPECT_EQ(shownAt(50, 20), QColor(Qt::white)) << stretch;
    }
}

TEST_F(ImageAsyncTest, isSharpAtFractionalPositions)
{
    QImage stripes(40, 60, QImage::Format_RGB32);
    stripes.fill(Qt::white);
    for (int x = 0; x < 40; x += 2)
        QPainter(&stripes).fillRect(x, 0, 1, 60, Qt::black);
    QBuffer file;
    stripes.save(&file, "PNG");
    image.setImageHandler([&](Dimensions, std::stop_token) { return ready(file.data()); });
    ASSERT_TRUE(waitToLoad(image));
    for (const double x : {10.0, 10.3, 10.5, 10.7}) {
        image.setPosition({x, x});
        const QImage seen = desk.window.grabWindow();
        int blurred = 0;
        for (int column = 12; column < 48; ++column)
            blurred += std::abs(seen.pixelColor(column, 40).red() - seen.pixelColor(column + 1, 40).red()) < 255;
        EXPECT_EQ(blurred, 0) << x;
    }
}
