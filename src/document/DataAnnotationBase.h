#pragma once

#include <document/DataAppearance.h>

// The record of an annotation.
class DataAnnotationBase : public DataPageElementBase, public virtual IPdfAnnotation {
public:
    // The record of the annotation's kind, with its present values; links and form fields are refused. It describes the
    // same annotation, unless it is made `asCopy`, with an id of its own. `populateElements` takes the drawing along.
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
    bool isAnswerTo(const IPdfAnnotation&) const final { return false; }

    // The same object as `appearance`, to be changed.
    const std::shared_ptr<DataAppearance>& dataAppearance() const { return _appearance; }
    // What the record was copied from.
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

    // What kinds with a geometry of their own add to a transformation.
    virtual void transformContent(const Matrix2D&) { }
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
