#pragma once

#include <document/AnnotEditArgs.h>
#include <document/DataPageElementBase.h>
#include <engine/Annot.h>
#include <pdf/PdfRuduElementBase.h>

#include <utility>

class PdfRuduAppearance;

// What an annotation says of itself, read from the file at once and never changed: kinds with more to say derive from
// it. After each change of the annotation a new one is read and published.
struct AnnotationValues {
    virtual ~AnnotationValues() = default;

    QString id;
    Rectangle2D bounds;
    std::optional<QDateTime> dateCreated;
    std::optional<QDateTime> dateModified;
    QString contents;
    std::shared_ptr<PdfRuduAppearance> appearance;
    bool isHidden = false;
    // The numbers of objects in the file; 0 for none.
    int number = 0;
    int answeredNumber = 0; // of what it answers
    int popupNumber = 0; // of the window that opens for it
    int parentNumber = 0; // of what it is such a window for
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
    // The object of the annotation's kind, with its values read. What has too many is seen, but not touched.
    static Ptr createFrom(const rudu::Annot& annotation, const std::shared_ptr<PdfRuduPage>& page, int index);
    static constexpr qint64 mostNumbers = 10'000'000; // on a page: some times what handwriting has
    // What an annotation made of this record is in the file.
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
    bool isAnswerTo(const IPdfAnnotation& annotation) const final;
    // The annotation itself, its pop-up windows (some programs leave several, and it names one), and the answers to it
    // and to these.
    static std::vector<Ptr> withCompanions(const Ptr& annotation, const std::vector<Ptr>& all);
    bool hitTest(const Point2D& pagePoint) const override;
    bool hitTest(const Line2D& pageLine) const override;
    bool hitTest(const Rectangle2D& pageRegion) const override;
    bool hitTest(const Circle2D& circle) const override;

    virtual bool isValid() const { return true; }
    const rudu::Annot& ruduAnnotation() const { return _ruduAnnotation; }

    // Its pop-up window and the answers to it leave the page together with an annotation, and wait here to come back.
    void setDetachedCompanions(std::vector<Ptr> companions) { _detachedCompanions = std::move(companions); }
    const std::vector<Ptr>& detachedCompanions() const { return _detachedCompanions; }
    // Of such a companion on the pages that it has left for others, the last one behind: undo leads back to them.
    std::vector<int> formerPlaces;

    // These are called while the engine is held.
    void refreshAnnotationWrapper(); // after something changed the annotation in the file
    void updateBounds(const Rectangle2D& bounds) override;
    void updateContents(const QString& contents);
    void noteChange(); // lists put what was changed last first; the new date shows with the next refresh
    // What nobody may move stays where it is: links, form fields, marks on text.
    void transform(const Matrix2D&) override { }
    void update(const std::shared_ptr<DataPageElementBase>& record) override;
    // Restyles the annotation, and answers what undoes it.
    virtual std::shared_ptr<IAnnotEditArgs> edit(const IAnnotEditArgs& args);

protected:
    // Each kind makes its own values, and lets the kinds above it fill in their part.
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
    std::vector<Ptr> _detachedCompanions;
    Published<const AnnotationValues> _values;
};
