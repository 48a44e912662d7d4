#include <gtest/gtest.h>
#include <platform/CameraService.h>
#include <platform/DialogService.h>
#include <platform/FileService.h>
#include <platform/PhotoCropper.h>
#include <QApplication>
#include <QCameraDevice>
#include <QMediaDevices>
#include <QMessageBox>
#include <QMouseEvent>
#include <support/Await.h>

namespace {

// Creates an image in which each pixel contains its position.
QImage photo(int width, int height)
{
    QImage picture(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixel(x, y, qRgb(x, y, 0));
    return picture;
}

void drag(QWidget& widget, const QPointF& from, const QPointF& to)
{
    QMouseEvent press(QEvent::MouseButtonPress, from, from, Qt::LeftButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&widget, &press);
    QMouseEvent move(QEvent::MouseMove, to, to, Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&widget, &move);
}

QRect frameOf(const PhotoCropper& cropper)
{
    const auto part = cropper.cropped();
    const auto corner = part.pixel(0, 0);
    return {QPoint(qRed(corner), qGreen(corner)), part.size()};
}

} // namespace

TEST(PhotoCropper, cropFrameCanBeDrawnAndMoved)
{
    PhotoCropper cropper;
    cropper.resize(400, 300); // the photo is shown at twice its size, with a margin of 50 above and below
    cropper.setPhoto(photo(200, 100));
    EXPECT_EQ(frameOf(cropper), QRect(0, 0, 200, 100));
    drag(cropper, {40, 70}, {140, 130});
    EXPECT_EQ(frameOf(cropper), QRect(20, 10, 51, 31));
    drag(cropper, {100, 100}, {140, 80});
    EXPECT_EQ(frameOf(cropper), QRect(40, 0, 51, 31));
    drag(cropper, {100, 80}, {900, 900}); // the frame is limited to the photo
    EXPECT_EQ(frameOf(cropper), QRect(149, 69, 51, 31));

    cropper.setPhoto(photo(200, 100), 1.0);
    EXPECT_EQ(frameOf(cropper), QRect(50, 0, 100, 100));
    drag(cropper, {10, 60}, {110, 200});
    EXPECT_EQ(frameOf(cropper).size(), QSize(51, 51));
}

TEST(CameraService, missingCameraIsReported)
{
    if (!QMediaDevices::videoInputs().isEmpty())
        GTEST_SKIP() << "This computer has a camera.";
    CameraService camera(std::make_shared<FileService>(), std::make_shared<DialogService>());
    const auto photo = camera.capturePhoto();
    QMessageBox* box = nullptr;
    ASSERT_TRUE(waitUntil([&] { return (box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())); }));
    EXPECT_TRUE(box->informativeText().contains("No camera was found."));
    box->reject();
    EXPECT_EQ(await(photo), nullptr);
}
