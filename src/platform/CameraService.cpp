#include <platform/CameraService.h>
#include <platform/PhotoCropper.h>

#include <QBuffer>
#include <QCamera>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QVBoxLayout>
#include <QVideoFrame>
#include <QVideoSink>
#include <QWindow>

using namespace std::chrono_literals;

namespace {

// Shows the live image with a button to take the photo, and then the photo with a crop frame. The photo is the current
// video frame, because QImageCapture never finishes without GStreamer's "bad" plugins, which many desktops lack.
class CameraDialog : public QDialog {
public:
    explicit CameraDialog(double ratio) : _camera(QMediaDevices::defaultVideoInput()), _ratio(ratio)
    {
        setWindowTitle(QStringLiteral("Camera"));
        resize(QSize(900, 700).boundedTo(screen()->availableSize() * 0.9)); // leaves room for the title bar
        // Called before `setCamera`, because a running camera may stop permanently when its output changes.
        _session.setVideoSink(&_videoSink);
        _session.setCamera(&_camera);

        auto* layout = new QVBoxLayout(this);
        layout->addWidget(&_view, 1);
        layout->addWidget(&_buttons);
        _accept.setDefault(true);
        _view.setFocusPolicy(Qt::TabFocus);
        _buttons.addButton(&_retake, QDialogButtonBox::ResetRole);
        _buttons.addButton(&_accept, QDialogButtonBox::AcceptRole);
        _buttons.addButton(QDialogButtonBox::Cancel);
        for (auto* const button : _buttons.buttons())
            button->setMinimumSize(88, 44); // large enough for touch

        // Queued, because a camera stops permanently if the handler takes 300 ms, as it does for the first frame.
        connect(&_videoSink, &QVideoSink::videoFrameChanged, this, &CameraDialog::showLive, Qt::QueuedConnection);
        // Queued, because the dialog may not be open yet.
        connect(&_camera, &QCamera::errorOccurred, this, &CameraDialog::giveUp, Qt::QueuedConnection);
        // Qt reports no error if another program uses the camera, so a timeout detects that.
        _timeout.setSingleShot(true);
        _timeout.setInterval(10s);
        connect(&_timeout, &QTimer::timeout, this, &CameraDialog::giveUp);
        connect(&_retake, &QPushButton::clicked, this, [this] { start(); });
        connect(&_buttons, &QDialogButtonBox::accepted, this, [this] { _isTaken ? accept() : takePhoto(); });
        connect(&_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        start();
    }

    ~CameraDialog() override
    {
        // Disconnects first, because the camera and the video sink may still emit signals while they are being
        // destroyed.
        _camera.disconnect(this);
        _videoSink.disconnect(this);
    }

    QImage photo() const { return _view.cropped(); }
    bool hasFailed() const { return _hasFailed; }

private:
    void start()
    {
        _isTaken = false;
        _latestFrame = {};
        _view.setFocus(); // otherwise, "Cancel" gets the keyboard focus, and keeps it when there is an image
        showButtons();
        _timeout.start();
        _camera.start();
    }
    void showLive(const QVideoFrame& frame)
    {
        if (_isTaken || !frame.isValid())
            return;
        _timeout.stop();
        _latestFrame = frame.toImage();
        _view.setPhoto(_latestFrame);
        showButtons();
    }
    void takePhoto()
    {
        _isTaken = true;
        _camera.stop();
        _view.setPhoto(_latestFrame, _ratio);
        showButtons();
    }
    void giveUp()
    {
        if (_isTaken)
            return;
        _hasFailed = true;
        reject();
    }
    void showButtons()
    {
        _retake.setEnabled(_isTaken);
        _accept.setEnabled(!_latestFrame.isNull());
        _accept.setText(_isTaken ? QStringLiteral("Use photo") : QStringLiteral("Take photo"));
    }

    QCamera _camera;
    QMediaCaptureSession _session;
    QVideoSink _videoSink;
    QTimer _timeout;
    QImage _latestFrame;
    PhotoCropper _view;
    QDialogButtonBox _buttons;
    QPushButton _retake{QStringLiteral("Retake photo")};
    QPushButton _accept;
    const double _ratio;
    bool _isTaken = false;
    bool _hasFailed = false;
};

} // namespace

Task<std::shared_ptr<IFile>> CameraService::capturePhoto(quint32 width, quint32 height)
{
    return capture(double(width) / height, QSize(int(width), int(height)));
}

Task<std::shared_ptr<IFile>> CameraService::capture(double ratio, QSize size)
{
    const auto files = _files;
    const auto dialogs = _dialogs;
    co_await toUi();
    if (QMediaDevices::videoInputs().isEmpty()) {
        co_await dialogs->send(QStringLiteral("Camera"), QStringLiteral("No camera was found."));
        co_return nullptr;
    }

    QImage photo;
    bool hasFailed = false;
    {
        CameraDialog dialog(ratio);
        const TaskSource<bool> answer;
        QObject::connect(&dialog, &QDialog::finished, &dialog,
            [answer](int result) { answer.complete(result == QDialog::Accepted); });
        dialog.winId(); // creates the native window that `windowHandle` returns
        dialog.windowHandle()->setTransientParent(QGuiApplication::focusWindow());
        dialog.open();
        if (co_await answer.task())
            photo = dialog.photo();
        hasFailed = dialog.hasFailed();
    }
    if (hasFailed)
        co_await dialogs->send(QStringLiteral("Camera"),
            QStringLiteral("The camera cannot be used. Another application may be using it."));
    if (photo.isNull())
        co_return nullptr;

    co_await toPool();
    if (size.isValid())
        photo = photo.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    QBuffer content;
    content.open(QIODevice::ReadWrite);
    if (!photo.save(&content, "jpeg", 95))
        throw StorageError(QStringLiteral("The photo could not be saved."));
    content.seek(0);
    const auto file =
        co_await files->temporaryStore()->createFile(QStringLiteral("Photo.jpg"), CollisionOption::GenerateUniqueName);
    co_await file->copyFrom(content);
    co_return file;
}
