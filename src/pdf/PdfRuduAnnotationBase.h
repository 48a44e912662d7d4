#pragma once

#include <document/AnnotEditArgs.h>
#include <document/DataPageElementBase.h>
#include <engine/Annot.h>
#include <pdf/PdfRuduElementBase.h>

#include <utility>

class PdfRuduAppearance;

// Immutable snapshot of an annotation's values in the file. Each change of the annotation publishes a new snapshot.
// Annotation types with additional values derive from this class.
struct AnnotationValues {
    virtual ~AnnotationValues() = default;

    QString id;
    Rectangle2D bounds;
    std::optional<QDateTime> dateCreated;
    std::optional<QDateTime> dateModified;
    QString contents;
    std::shared_ptr<PdfRuduAppearance> appearance;
    bool isHidden = false;
    // Object numbers in the file; 0 if there is none.
    int number = 0;
    int repliedToNumber = 0; // annotation to which this one replies
    int popupNumber = 0;
    int parentNumber = 0; // annotation to which this popup belongs
};

// An annotation of an open document.
class PdfRuduAnnotationBase : public PdfRuduElementBase,
                              public virtual IPdfAnnotation,
                              public std::enable_shared_from_this<PdfRuduAnnotationBase> {
public:
    using Ptr = std::shared_ptr<PdfRuduAnnotationBase>;

    PdfRuduAnnotationBase(
        const rudu::Annot& annotation, PdfAnnotationType type, std::shared_ptr<PdfRuduPage> page, int index)
        : PdfRuduElementBase(annotation.obj(), std::move(page), index), _ruduAnnotation(annotation), _type(type)
    {
    }
    // Creates an object of the matching class, and reads its values. An annotation with too many values is displayed,
    // but cannot be edited.
    static Ptr createFrom(const rudu::Annot& annotation, const std::shared_ptr<PdfRuduPage>& page, int index);
    static constexpr qint64 maxValuesPerPage = 10'000'000; // limits the work for malformed files
    // Returns the type with which the record is stored in a file. Images are stored as stamps.
    static rudu::AnnotType ruduTypeOf(const IPdfAnnotation& record);

    PdfObjectType objectType() const final { return PdfObjectType::Annotation; }
    PdfAnnotationType type() const final { return _type; }
    Rectangle2D bounds() const final { return _values.get()->bounds; }
    QString id() const final { return _values.get()->id; }
    std::optional<QDateTime> dateCreated() const final { return _values.get()->dateCreated; }
    std::optional<QDateTime> dateModified() const final { return _values.get()->dateModified; }
    QString contents() const final { return _values.get()->contents; }
    std::shared_ptr<IPdfAppearance> appearance() const final;
    Angle rotation() const override;
    bool isHidden() const final { return _values.get()->isHidden; }
    bool isReplyTo(const IPdfAnnotation& annotation) const final;
    // Returns the annotation with its popups and all direct and indirect replies. There can be several popups, although
    // an annotation only refers to one of them.
    static std::vector<Ptr> withPopupsAndReplies(const Ptr& annotation, const std::vector<Ptr>& all);
    bool hitTest(const Point2D& pagePoint) const override;
    bool hitTest(const Line2D& pageLine) const override;
    bool hitTest(const Rectangle2D& pageRegion) const override;
    bool hitTest(const Circle2D& circle) const override;

    virtual bool isValid() const { return true; }
    const rudu::Annot& ruduAnnotation() const { return _ruduAnnotation; }

    // Popups and replies that were removed from the page together with this annotation, and are restored with it.
    void setDetachedPopupsAndReplies(std::vector<Ptr> dependents) { _detachedPopupsAndReplies = std::move(dependents); }
    const std::vector<Ptr>& detachedPopupsAndReplies() const { return _detachedPopupsAndReplies; }
    // Stack of previous indexes, from which undo restores the index of a popup or reply that was moved to another page
    // together with its annotation.
    std::vector<int> previousIndexes;

    // The following functions require an EngineLock.
    void refreshAnnotationWrapper(); // reads the values again after the PDF object has changed
    void updateBounds(const Rectangle2D& bounds) override;
    void updateContents(const QString& contents);
    // Sets the modification date in the file to the current time. `dateModified` returns the new date after the next
    // call of `refreshAnnotationWrapper`.
    void updateModificationDate();
    // Does nothing by default, because links, form fields and text markup cannot be moved.
    void transform(const Matrix2D&) override { }
    void update(const std::shared_ptr<DataPageElementBase>& record) override;
    // Changes the style, and returns the arguments that undo this.
    virtual std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args);

protected:
    // Each class creates values of its own type, and calls `readInto` to let the base classes read their part.
    virtual std::shared_ptr<AnnotationValues> readValues() const = 0;
    void readInto(AnnotationValues& values) const;
    virtual Rectangle2D readBounds() const { return _ruduAnnotation.bounds(); }
    template <class T> std::shared_ptr<const T> values() const
    {
        return std::static_pointer_cast<const T>(_values.get());
    }

private:
    const rudu::Annot _ruduAnnotation;
    const PdfAnnotationType _type;
    std::vector<Ptr> _detachedPopupsAndReplies;
    Published<const AnnotationValues> _values;
};
