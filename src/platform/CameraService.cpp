#include <platform/CameraService.h>
#include <platform/PhotoCropper.h>

#include <QBuffer>
#include <QCamera>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QImageCapture>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>
#include <QVideoFrame>
#include <QVideoSink>
#include <QWindow>

namespace {

// First the camera's live picture with one button to take the photo, then the photo with its frame.
class CameraDialog : public QDialog {
public:
    explicit CameraDialog(double ratio) : _camera(QMediaDevices::defaultVideoInput()), _ratio(ratio)
    {
        setWindowTitle(QStringLiteral("Camera"));
        resize(QSize(900, 700).boundedTo(screen()->availableSize() * 0.9)); // with room for its title bar
        _capture.setQuality(QImageCapture::VeryHighQuality);
        _capture.setResolution(largestResolution());
        _session.setCamera(&_camera);
        _session.setVideoSink(&_live);
        _session.setImageCapture(&_capture);

        auto* layout = new QVBoxLayout(this);
        layout->addWidget(&_view, 1);
        layout->addWidget(&_buttons);
        _accept.setDefault(true);
        _buttons.addButton(&_retake, QDialogButtonBox::ResetRole);
        _buttons.addButton(&_accept, QDialogButtonBox::AcceptRole);
        _buttons.addButton(QDialogButtonBox::Cancel);
        for (auto* const button : _buttons.buttons())
            button->setMinimumSize(88, 44); // for a finger

        connect(&_live, &QVideoSink::videoFrameChanged, this, [this](const QVideoFrame& frame) {
            if (!_isTaken)
                _view.setPhoto(frame.toImage());
        });
        connect(&_capture, &QImageCapture::readyForCaptureChanged, this, [this] { showButtons(); });
        // Queued: the dialog may not be open yet.
        connect(&_camera, &QCamera::errorOccurred, this, &CameraDialog::giveUp, Qt::QueuedConnection);
        connect(&_capture, &QImageCapture::errorOccurred, this, &CameraDialog::giveUp, Qt::QueuedConnection);
        connect(&_capture, &QImageCapture::imageCaptured, this, [this](int, const QImage& photo) {
            _isTaken = true;
            _camera.stop();
            _view.setPhoto(photo, _ratio);
            showButtons();
        });
        connect(&_retake, &QPushButton::clicked, this, [this] { start(); });
        connect(&_buttons, &QDialogButtonBox::accepted, this, [this] { _isTaken ? accept() : takePhoto(); });
        connect(&_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        start();
    }

    ~CameraDialog() override
    {
        // While they end they may still tell of changes.
        for (QObject* source :
            {static_cast<QObject*>(&_camera), static_cast<QObject*>(&_live), static_cast<QObject*>(&_capture)})
            source->disconnect(this);
    }

    QImage photo() const { return _view.cropped(); }
    bool hasFailed() const { return _hasFailed; }

private:
    QSize largestResolution() const
    {
        QSize largest;
        for (const auto& size : _camera.cameraDevice().photoResolutions())
            if (size.width() * size.height() > largest.width() * largest.height())
                largest = size;
        return largest;
    }
    void start()
    {
        _isTaken = false;
        showButtons();
        _camera.start();
    }
    void takePhoto() { _capture.capture(); }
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
        _accept.setEnabled(_isTaken || _capture.isReadyForCapture());
        _accept.setText(_isTaken ? QStringLiteral("Use photo") : QStringLiteral("Take photo"));
    }

    QCamera _camera;
    QMediaCaptureSession _session;
    QVideoSink _live;
    QImageCapture _capture;
    PhotoCropper _view;
    QDialogButtonBox _buttons;
    QPushButton _retake{QStringLiteral("Take again")};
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
        dialog.winId(); // gives the dialog its window, which then stays above the program's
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
