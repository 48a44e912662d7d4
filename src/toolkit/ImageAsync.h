#pragma once

#include <framework/AsyncLock.h>
#include <services/CreateImageHandler.h>
#include <services/LoadingState.h>

#include <QImage>
#include <QPointer>
#include <QQuickItem>

// Shows an image that a handler creates asynchronously, in the exact size of this item in device pixels. Requests a new
// image when the size or the handler changes, but only while the item is visible. A new request cancels the previous
// one. At most 100 images are created at the same time.
class ImageAsync : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // Contains the CreateImageHandler that creates the image. Invalid if there is no image.
    Q_PROPERTY(QVariant imageHandler READ imageHandlerInQml WRITE takeImageHandler NOTIFY imageHandlerChanged)
    // The object that the image shows. When it changes, as in the recycled delegates of a list, the old image is
    // removed immediately, and the new one is requested without `updateDelay`.
    Q_PROPERTY(QObject* subject MEMBER _subject WRITE setSubject NOTIFY subjectChanged)
    // Debounce time in milliseconds before an image is replaced, for example while the size changes.
    Q_PROPERTY(int updateDelay MEMBER _updateDelay)
    Q_PROPERTY(Stretch stretch MEMBER _stretch WRITE setStretch NOTIFY stretchChanged)
    // Whether `loadingState` is also Loading while a newer image of the same subject is being created.
    Q_PROPERTY(bool repeatTransitions MEMBER _repeatTransitions)
    Q_PROPERTY(LoadingStates::LoadingState loadingState READ loadingState NOTIFY loadingStateChanged)
    Q_PROPERTY(int actualPixelWidth READ actualPixelWidth NOTIFY pictureChanged)
    Q_PROPERTY(int actualPixelHeight READ actualPixelHeight NOTIFY pictureChanged)

public:
    enum Stretch { None, Fill, Uniform, UniformToFill };
    Q_ENUM(Stretch)

    explicit ImageAsync(QQuickItem* parent = nullptr);
    ~ImageAsync() override;

    const CreateImageHandler& imageHandler() const { return _imageHandler; }
    void setImageHandler(const CreateImageHandler& handler);
    void setSubject(QObject* subject);
    void setStretch(Stretch stretch);
    LoadingState loadingState() const { return _loadingState; }
    // Size at which the image is displayed, in device pixels.
    int actualPixelWidth() const { return qMin(_image.width(), _shownSize.width()); }
    int actualPixelHeight() const { return qMin(_image.height(), _shownSize.height()); }

    Q_SIGNAL void imageHandlerChanged();
    Q_SIGNAL void subjectChanged();
    Q_SIGNAL void stretchChanged();
    Q_SIGNAL void loadingStateChanged();
    Q_SIGNAL void pictureChanged();

protected:
    void componentComplete() override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    void updatePolish() override;
    QSGNode* updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) override;

private:
    QVariant imageHandlerInQml() const { return QVariant::fromValue(_imageHandler); }
    void takeImageHandler(const QVariant& handler) { setImageHandler(handler.value<CreateImageHandler>()); }

    QSize sizeInPixels() const;
    QSize requiredSize() const; // empty if no image is needed
    // Marks the present image as outdated, and requests a new one.
    void refetch();
    Task<> fetch(QSize size, std::stop_token token);
    void show(QImage image, QSize size);
    void setLoadingState(LoadingState state);
    void setImage(QImage image);

    CreateImageHandler _imageHandler;
    QPointer<QObject> _subject;
    int _updateDelay = 0;
    Stretch _stretch = None;
    bool _repeatTransitions = false;

    QImage _image;
    QSize _shownSize; // size for which the present image was requested
    QSize _requestedSize;
    LoadingState _loadingState = LoadingState::Empty;
    std::stop_source _fetching;
    std::shared_ptr<AsyncLock> _fetchLock = std::make_shared<AsyncLock>();
    bool _isImageNew = false;
};
