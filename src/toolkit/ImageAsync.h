#pragma once

#include <framework/AsyncLock.h>
#include <services/CreateImageHandler.h>
#include <services/LoadingState.h>

#include <QImage>
#include <QPointer>
#include <QQuickItem>

// A picture that is made on demand, for exactly the pixels that this item has on screen: again when it is resized or
// gets another handler, but only while it is visible. A newer wish cancels the one before, and at most 100 pictures are
// being made at once.
class ImageAsync : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // A CreateImageHandler, or nothing.
    Q_PROPERTY(QVariant imageHandler READ imageHandlerInMarkup WRITE takeImageHandler NOTIFY imageHandlerChanged)
    // Whose picture it is. Lists use their items again: the picture of one is never shown for another, and the first
    // one of each comes without delay.
    Q_PROPERTY(QObject* subject MEMBER _subject WRITE setSubject NOTIFY subjectChanged)
    // How long the size must rest before the picture is made anew.
    Q_PROPERTY(int updateDelay MEMBER _updateDelay)
    Q_PROPERTY(Stretch stretch MEMBER _stretch WRITE setStretch NOTIFY stretchChanged)
    // Says "Loading" also while a newer picture of the same subject is on its way.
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
    // What is shown, in pixels of the screen.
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
    QVariant imageHandlerInMarkup() const { return QVariant::fromValue(_imageHandler); }
    void takeImageHandler(const QVariant& handler) { setImageHandler(handler.value<CreateImageHandler>()); }

    QSize sizeInPixels() const;
    QSize wantedSize() const; // empty: none
    // What is shown counts no longer as the right picture.
    void fetchAnew();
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
    QSize _shownSize; // for which the picture was made
    QSize _wantedSize; // for which one is being made
    LoadingState _loadingState = LoadingState::Empty;
    std::stop_source _fetching;
    std::shared_ptr<AsyncLock> _oneAtATime = std::make_shared<AsyncLock>();
    bool _isImageNew = false;
};
