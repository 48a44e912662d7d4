#pragma once

#include <framework/Observable.h>
#include <geometry/Orientations.h>
#include <geometry/PaperSize.h>
#include <services/CreateImageHandler.h>

#include <QSizeF>

// A page in a list of thumbnails, whether it lies in the open document, in another file or in one that is being built.
class IThumbVM : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to a list of pages.")
    PROPERTY(int, pageNumber, setPageNumber)
    PROPERTY(QString, description, setDescription)
    PROPERTY(bool, isHero, setIsHero) // stands out: the page in view, or the first one of its file
    PROPERTY(double, rotationInDegrees, setRotationInDegrees) // in which the picture is shown
    OBSERVABLE(bool, isSelected)
    Q_PROPERTY(QSizeF imageSize READ imageSize NOTIFY createThumbnailHandlerChanged) // only its shape counts
    // The picture is asked for again when this one is announced.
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

    // The page looks different now. Whoever shows it hears of that once the running work is done.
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
