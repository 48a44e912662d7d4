#pragma once

#include <document/IPdfObject.h>
#include <geometry/IVectorElement2D.h>

#include <QByteArray>

class IPdfAnnotation;

// An image inside an appearance.
class IPdfImage : public virtual IPdfObject {
public:
    virtual Dimensions size() const = 0;
    virtual Proportion opacity() const = 0;
    virtual QByteArray stream() const = 0; // the encoded image
};

// The appearance of an annotation, as vector elements and images. `paths`, `images` and `text` only work for records.
// For an annotation of a document, call `IPdfDocument::getPaths` and `getImages`.
class IPdfAppearance : public virtual IPdfElement {
public:
    virtual std::shared_ptr<IPdfAnnotation> annotation() const = 0; // null for records
    virtual Matrix2D matrix() const = 0; // transformation of the content, such as the rotation of a shape
    virtual quint32 pathCount() const = 0;
    virtual quint32 imageCount() const = 0;
    virtual std::vector<Path2D> paths() const = 0;
    virtual std::vector<std::shared_ptr<const IPdfImage>> images() const = 0;
    virtual std::vector<Text2D> text() const = 0;

    // Maps appearance space to the page. Returns nothing for records.
    virtual std::optional<Matrix2D> computeAppearanceSpaceToAnnotSpaceTransform() const = 0;
};
