#pragma once

#include <document/IPdfObject.h>
#include <geometry/IVectorElement2D.h>

#include <QByteArray>

class IPdfAnnotation;

// A picture inside an appearance.
class IPdfImage : public virtual IPdfObject {
public:
    virtual Dimensions size() const = 0;
    virtual Proportion opacity() const = 0;
    virtual QByteArray stream() const = 0; // the encoded image
};

// The drawing of an annotation, as vector elements and images. Those of a live annotation are read through
// `IPdfDocument::getPaths` and `getImages`: the lists here are a record's.
class IPdfAppearance : public virtual IPdfElement {
public:
    virtual std::shared_ptr<IPdfAnnotation> annotation() const = 0; // none for a record
    virtual Matrix2D matrix() const = 0; // applied to the content
    virtual quint32 pathCount() const = 0;
    virtual quint32 imageCount() const = 0;
    virtual std::vector<Path2D> paths() const = 0;
    virtual std::vector<std::shared_ptr<const IPdfImage>> images() const = 0;
    virtual std::vector<Text2D> text() const = 0;

    // From the appearance's own space to the annotation's; none for a record.
    virtual std::optional<Matrix2D> computeAppearanceSpaceToAnnotSpaceTransform() const = 0;
};
