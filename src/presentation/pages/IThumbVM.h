#pragma once

#include <framework/Observable.h>
#include <geometry/Orientations.h>
#include <geometry/PaperSize.h>
#include <services/CreateImageHandler.h>

#include <QSizeF>

// A page in a list of thumbnails. It may belong to the open document, to another file, or to a document that is being
// built.
class IThumbVM : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a list of pages.")
    PROPERTY(int, pageNumber, setPageNumber)
    PROPERTY(QString, description, setDescription)
    PROPERTY(bool, isHero, setIsHero) // highlights the current page, or the first page of each file
    PROPERTY(double, rotationInDegrees, setRotationInDegrees) // rotation of the image in the view
    OBSERVABLE(bool, isSelected)
    Q_PROPERTY(QSizeF imageSize READ imageSize NOTIFY createThumbnailHandlerChanged) // only the aspect ratio matters
    // The view loads the image again when the signal of this property is emitted.
    Q_PROPERTY(
        CreateImageHandler createThumbnailHandler READ createThumbnailHandler NOTIFY createThumbnailHandlerChanged)

public:
    virtual CreateImageHandler createThumbnailHandler() const = 0;
    virtual PaperSize paperSize() const = 0;

    QSizeF imageSize() const
    {
        const auto size = paperSize().dimensions();
        return {size.width(), size.height()};
    }

    PageRotation rotation() const { return _rotation; }
    void setRotation(PageRotation rotation) { _rotation = rotation; }

    // Call this when the page looks different. Views are notified asynchronously.
    void refreshThumbnail()
    {
        postToUi([weak = weak_from_this()] {
            if (const auto self = weak.lock())
                static_cast<IThumbVM&>(*self).notify({"createThumbnailHandler"});
        });
    }

    Q_SIGNAL void createThumbnailHandlerChanged();

private:
    PageRotation _rotation = PageRotation::None;
};
