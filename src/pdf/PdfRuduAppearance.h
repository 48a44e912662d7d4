#pragma once

#include <document/IPdfAppearance.h>
#include <pdf/PdfRuduObjectBase.h>

class PdfRuduAnnotationBase;

// The drawing of an annotation in the file. Its values are read when it is made, while the engine is held; a changed
// drawing gets a new object.
class PdfRuduAppearance : public PdfRuduObjectBase, public virtual IPdfAppearance {
public:
    using Ptr = std::shared_ptr<PdfRuduAppearance>;

    // Without bounds of an annotation the drawing lies where its own matrix puts it.
    PdfRuduAppearance(const rudu::Obj& stream, std::weak_ptr<const PdfRuduAnnotationBase> annotation,
        const Rectangle2D& annotationBounds = {});

    PdfObjectType objectType() const final { return PdfObjectType::Appearance; }
    std::shared_ptr<IPdfPage> page() const final;
    Rectangle2D bounds() const final { return _bounds; }
    int index() const final { return -1; }
    std::shared_ptr<IPdfAnnotation> annotation() const final;
    // All the way to the page. The matrix in the file leads only half of it: wherever that puts the drawing, readers
    // move and stretch it into the annotation's bounds. Few programs write one that needs no second half.
    Matrix2D matrix() const final { return _matrix; }
    quint32 pathCount() const final { return _pathCount; }
    quint32 imageCount() const final { return _imageCount; }
    // These three are read through the document: they throw.
    std::vector<Path2D> paths() const final;
    std::vector<std::shared_ptr<const IPdfImage>> images() const final;
    std::vector<Text2D> text() const final;
    std::optional<Matrix2D> computeAppearanceSpaceToAnnotSpaceTransform() const final { return _matrix; }

    // While the engine is held.
    std::vector<Path2D> readPaths() const;
    std::vector<std::shared_ptr<const IPdfImage>> readImages() const;

private:
    const std::weak_ptr<const PdfRuduAnnotationBase> _annotation;
    Rectangle2D _bounds;
    Matrix2D _matrix;
    quint32 _pathCount = 0;
    quint32 _imageCount = 0;
};
