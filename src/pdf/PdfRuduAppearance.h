#pragma once

#include <document/IPdfAppearance.h>
#include <pdf/PdfRuduObjectBase.h>

class PdfRuduAnnotationBase;

// The appearance stream of an annotation in a file. The constructor reads its values, and requires an EngineLock. When
// an appearance changes, a new object is created.
class PdfRuduAppearance : public PdfRuduObjectBase, public virtual IPdfAppearance {
public:
    using Ptr = std::shared_ptr<PdfRuduAppearance>;

    // If `annotationBounds` is empty, only the matrix in the file determines the position.
    PdfRuduAppearance(const rudu::Obj& stream, std::weak_ptr<const PdfRuduAnnotationBase> annotation,
        const Rectangle2D& annotationBounds = {});

    PdfObjectType objectType() const final { return PdfObjectType::Appearance; }
    std::shared_ptr<IPdfPage> page() const final;
    Rectangle2D bounds() const final { return _bounds; }
    int index() const final { return -1; }
    std::shared_ptr<IPdfAnnotation> annotation() const final;
    // Maps appearance space to the page. This combines the matrix in the file with the transformation that viewers add
    // to fit the bounding box into the annotation's bounds (ISO 32000-1, 12.5.5).
    Matrix2D matrix() const final { return _matrix; }
    quint32 pathCount() const final { return _pathCount; }
    quint32 imageCount() const final { return _imageCount; }
    // These three functions always throw. Call `IPdfDocument::getPaths` and `getImages` instead.
    std::vector<Path2D> paths() const final;
    std::vector<std::shared_ptr<const IPdfImage>> images() const final;
    std::vector<Text2D> text() const final;
    std::optional<Matrix2D> computeAppearanceSpaceToAnnotSpaceTransform() const final { return _matrix; }

    // These require an EngineLock.
    std::vector<Path2D> readPaths() const;
    std::vector<std::shared_ptr<const IPdfImage>> readImages() const;

private:
    const std::weak_ptr<const PdfRuduAnnotationBase> _annotation;
    Rectangle2D _bounds;
    Matrix2D _matrix;
    quint32 _pathCount = 0;
    quint32 _imageCount = 0;
};
