#pragma once

#include <document/DataAppearance.h>

// Base class of annotation records. See DataPageElementBase.
class DataAnnotationBase : public DataPageElementBase, public virtual IPdfAnnotation {
public:
    // Creates a record of the matching class, with the current values of the annotation. Throws for links, form fields
    // and unknown types. The record has the same id as the annotation, or a new one if `asCopy` is set.
    // `populateElements` also copies the content of the appearance.
    static std::shared_ptr<DataAnnotationBase> createFrom(
        const std::shared_ptr<IPdfAnnotation>& annotation, bool populateElements = false, bool asCopy = false);

    PdfObjectType objectType() const final { return PdfObjectType::Annotation; }
    QString id() const final { return _id; }
    std::optional<QDateTime> dateCreated() const final { return _dateCreated; }
    std::optional<QDateTime> dateModified() const final { return _dateModified; }
    std::shared_ptr<IPdfAppearance> appearance() const final { return _appearance; }
    QString contents() const final { return _contents; }
    Angle rotation() const final;
    bool isHidden() const final { return false; }
    bool isReplyTo(const IPdfAnnotation&) const final { return false; }

    // Returns the same object as `appearance`, but allows changes.
    const std::shared_ptr<DataAppearance>& dataAppearance() const { return _appearance; }
    // The annotation from which this record was created, or null.
    const std::shared_ptr<IPdfAnnotation>& associatedAnnotation() const { return _associatedAnnotation; }

    void setId(QString id) { _id = std::move(id); }
    void setDateModified(std::optional<QDateTime> date) { _dateModified = std::move(date); }
    void setAppearance(std::shared_ptr<DataAppearance> appearance) { _appearance = std::move(appearance); }
    void setContents(QString contents) { _contents = std::move(contents); }

    void transform(const Matrix2D& matrix) override;

    bool hitTest(const Point2D& pagePoint) const final;
    bool hitTest(const Line2D& pageLine) const final;
    bool hitTest(const Rectangle2D& pageRegion) const final;
    bool hitTest(const Circle2D& circle) const final;

protected:
    DataAnnotationBase();
    DataAnnotationBase(const std::shared_ptr<IPdfAnnotation>& source, bool populateElements);

    // Transforms the geometry that some types have in addition to the appearance, such as the points of ink.
    virtual void transformContent(const Matrix2D&) { }
    // Returns the bounds of this geometry, or an empty rectangle for types without one.
    virtual Rectangle2D computeContentBounds() const { return {}; }

private:
    QString _id;
    std::optional<QDateTime> _dateCreated;
    std::optional<QDateTime> _dateModified;
    QString _contents;
    std::shared_ptr<DataAppearance> _appearance;
    std::shared_ptr<IPdfAnnotation> _associatedAnnotation;
};

class DataMarkupBase : public DataAnnotationBase, public virtual IPdfMarkup {
public:
    QString author() const final { return _author; }
    Proportion opacity() const final { return _opacity; }

    void setAuthor(QString author) { _author = std::move(author); }
    void setOpacity(Proportion opacity) { _opacity = opacity; }

protected:
    DataMarkupBase() = default;
    DataMarkupBase(const std::shared_ptr<IPdfMarkup>& source, bool populateElements);

private:
    QString _author;
    Proportion _opacity = 1;
};
