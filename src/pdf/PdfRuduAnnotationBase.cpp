#include <pdf/PdfRuduAnnotationBase.h>

#include <engine/Field.h>
#include <engine/ReadingLimit.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/PdfRuduLink.h>
#include <pdf/PdfRuduShapes.h>
#include <pdf/PdfRuduTextReviews.h>
#include <pdf/PdfRuduTexts.h>
#include <pdf/PdfRuduWidgets.h>

#include <algorithm>
#include <map>
#include <unordered_map>
#include <unordered_set>

namespace {

// Placeholder for an annotation that is displayed, but cannot be selected or edited.
class PdfRuduUnsupportedAnnotation : public PdfRuduAnnotationBase {
public:
    using PdfRuduAnnotationBase::PdfRuduAnnotationBase;

    bool isValid() const override { return false; }
    bool hitTest(const Point2D&) const override { return false; }
    bool hitTest(const Line2D&) const override { return false; }
    bool hitTest(const Rectangle2D&) const override { return false; }
    bool hitTest(const Circle2D&) const override { return false; }

protected:
    std::shared_ptr<AnnotationValues> readValues() const override
    {
        auto values = std::make_shared<AnnotationValues>();
        readInto(*values);
        return values;
    }
};

template <class T>
PdfRuduAnnotationBase::Ptr make(
    const rudu::Annot& annotation, PdfAnnotationType type, const std::shared_ptr<PdfRuduPage>& page, int index)
{
    return std::make_shared<T>(annotation, type, page, index);
}

template <class TKind> struct Wrapper {
    TKind kind;
    PdfAnnotationType type;
    decltype(&make<PdfRuduNote>) create;
};

constexpr Wrapper<rudu::AnnotType> annotationKinds[] = {
    {rudu::AnnotType::Text, PdfAnnotationType::Note, make<PdfRuduNote>},
    {rudu::AnnotType::Link, PdfAnnotationType::Link, make<PdfRuduLink>},
    {rudu::AnnotType::FreeText, PdfAnnotationType::FreeText, make<PdfRuduFreeText>},
    {rudu::AnnotType::Line, PdfAnnotationType::Line, make<PdfRuduLine>},
    {rudu::AnnotType::Square, PdfAnnotationType::Rectangle, make<PdfRuduRectangle>},
    {rudu::AnnotType::Circle, PdfAnnotationType::Ellipse, make<PdfRuduEllipse>},
    {rudu::AnnotType::Polygon, PdfAnnotationType::Polygon, make<PdfRuduPolygon>},
    {rudu::AnnotType::Highlight, PdfAnnotationType::TextHighlight, make<PdfRuduTextHighlight>},
    {rudu::AnnotType::Underline, PdfAnnotationType::TextUnderline, make<PdfRuduTextUnderline>},
    {rudu::AnnotType::Squiggly, PdfAnnotationType::TextSquiggly, make<PdfRuduTextSquiggly>},
    {rudu::AnnotType::StrikeOut, PdfAnnotationType::TextStrikeout, make<PdfRuduTextStrikeout>},
    {rudu::AnnotType::Ink, PdfAnnotationType::Path, make<PdfRuduPath>},
};

constexpr Wrapper<rudu::FieldType> fieldKinds[] = {
    {rudu::FieldType::CheckBox, PdfAnnotationType::WidgetCheckBox, make<PdfRuduCheckBox>},
    {rudu::FieldType::RadioButton, PdfAnnotationType::WidgetRadioButton, make<PdfRuduRadioButton>},
    {rudu::FieldType::Text, PdfAnnotationType::WidgetTextBox, make<PdfRuduTextBox>},
    {rudu::FieldType::Choice, PdfAnnotationType::WidgetComboBox, make<PdfRuduComboBox>},
    {rudu::FieldType::Signature, PdfAnnotationType::WidgetSignature, make<PdfRuduSignature>},
};

// Whether this is an image that this program has added. Such an image is stored as a stamp, because other software
// would regenerate the appearance of a rectangle, and lose the image. Its /Rotation and /FillOpacity entries
// distinguish it from other stamps.
bool isImageByQuillmark(const rudu::Annot& annotation)
{
    return annotation.type() == rudu::AnnotType::Stamp && annotation.obj().find("Rotation")
        && annotation.obj().find("FillOpacity");
}

} // namespace

PdfRuduAnnotationBase::Ptr PdfRuduAnnotationBase::createFrom(
    const rudu::Annot& annotation, const std::shared_ptr<PdfRuduPage>& page, int index)
{
    const auto createAs = [&](const auto& kinds, auto kind) {
        const auto* const found = std::ranges::find(kinds, kind, [](const auto& wrapper) { return wrapper.kind; });
        return found != std::end(kinds)
            ? found->create(annotation, found->type, page, index)
            : make<PdfRuduUnsupportedAnnotation>(annotation, PdfAnnotationType::Unknown, page, index);
    };
    const rudu::ReadingLimit limit(*annotation.obj().document(), maxValuesPerPage);
    const rudu::AnnotType kind = isImageByQuillmark(annotation) ? rudu::AnnotType::Square : annotation.type();
    const Ptr wrapper = kind == rudu::AnnotType::Widget ? createAs(fieldKinds, annotation.field().type())
                                                        : createAs(annotationKinds, kind);
    wrapper->refreshAnnotationWrapper();
    if (!limit.isReached())
        return wrapper;
    const Ptr unsupported = make<PdfRuduUnsupportedAnnotation>(annotation, PdfAnnotationType::Unknown, page, index);
    unsupported->refreshAnnotationWrapper();
    return unsupported;
}

rudu::AnnotType PdfRuduAnnotationBase::ruduTypeOf(const IPdfAnnotation& record)
{
    const auto recordAppearance = record.appearance();
    if (record.type() == PdfAnnotationType::Rectangle && recordAppearance && recordAppearance->imageCount() > 0)
        return rudu::AnnotType::Stamp;
    const auto* const found = std::ranges::find(annotationKinds, record.type(), &Wrapper<rudu::AnnotType>::type);
    if (found == std::end(annotationKinds))
        throw InvalidOperationError(QStringLiteral("The associated annotation is not supported."));
    return found->kind;
}

void PdfRuduAnnotationBase::refreshAnnotationWrapper()
{
    _values.set(readValues());
}

void PdfRuduAnnotationBase::readInto(AnnotationValues& values) const
{
    values.id = _ruduAnnotation.uniqueId();
    values.bounds = readBounds();
    const auto toUtc = [](const std::optional<QDateTime>& date) {
        return date ? std::optional(date->toUTC()) : std::nullopt;
    };
    values.dateCreated = toUtc(_ruduAnnotation.creationDate());
    values.dateModified = toUtc(_ruduAnnotation.modificationDate());
    if (!values.dateModified && ruduObject().find("M"))
        values.dateModified = values.dateCreated; // /M exists, but is not a valid date
    values.contents = _ruduAnnotation.contents();
    values.isHidden = _ruduAnnotation.isHidden();
    values.number = ruduObject().number();
    if (ruduObject().find("RT").asName() != "Group") // members of a group also have /IRT, but are not replies
        values.repliedToNumber = ruduObject().find("IRT").number();
    values.popupNumber = ruduObject().find("Popup").number();
    values.parentNumber = ruduObject().find("Parent").number();
    if (const rudu::Obj appearanceStream = _ruduAnnotation.appearance())
        values.appearance = std::make_shared<PdfRuduAppearance>(appearanceStream, weak_from_this(), values.bounds);
}

std::shared_ptr<IPdfAppearance> PdfRuduAnnotationBase::appearance() const
{
    return _values.get()->appearance;
}

bool PdfRuduAnnotationBase::isReplyTo(const IPdfAnnotation& annotation) const
{
    const auto* const other = dynamic_cast<const PdfRuduAnnotationBase*>(&annotation);
    const int answered = _values.get()->repliedToNumber;
    return other && answered != 0 && answered == other->_values.get()->number;
}

std::vector<PdfRuduAnnotationBase::Ptr> PdfRuduAnnotationBase::withPopupsAndReplies(
    const Ptr& annotation, const std::vector<Ptr>& all)
{
    // Popups and replies, by the object number of their annotation. Comparing all pairs would be too slow for a page
    // with thousands of replies.
    std::multimap<int, Ptr> dependents;
    std::unordered_map<int, Ptr> popups;
    for (const Ptr& other : all) {
        const auto values = other->_values.get();
        for (const int owner : {values->parentNumber, values->repliedToNumber})
            if (owner != 0)
                dependents.emplace(owner, other);
        if (!other->isValid() && values->number != 0)
            popups.emplace(values->number, other);
    }
    std::vector<Ptr> found{annotation};
    std::unordered_set<Ptr> known{annotation};
    const auto add = [&](const Ptr& other) {
        if (known.insert(other).second)
            found.push_back(other);
    };
    for (std::size_t i = 0; i < found.size(); ++i) {
        const auto values = found[i]->_values.get();
        const auto [first, last] = dependents.equal_range(values->number);
        std::for_each(first, last, [&](const auto& entry) { add(entry.second); });
        dependents.erase(first, last); // visits them only once, even if several annotations have this number
        if (const auto popup = popups.find(values->popupNumber); popup != popups.end())
            add(popup->second);
    }
    return found;
}

Angle PdfRuduAnnotationBase::rotation() const
{
    const auto currentAppearance = appearance();
    return currentAppearance ? currentAppearance->matrix().rotation() : Angle();
}

bool PdfRuduAnnotationBase::hitTest(const Point2D& pagePoint) const
{
    return bounds().contains(pagePoint);
}

bool PdfRuduAnnotationBase::hitTest(const Line2D& pageLine) const
{
    return bounds().intersectsWith(pageLine);
}

bool PdfRuduAnnotationBase::hitTest(const Rectangle2D& pageRegion) const
{
    return bounds().intersectsWith(pageRegion);
}

bool PdfRuduAnnotationBase::hitTest(const Circle2D& circle) const
{
    return hitTest(circle.bounds());
}

void PdfRuduAnnotationBase::updateBounds(const Rectangle2D& bounds)
{
    rudu::Annot(_ruduAnnotation).setBounds(bounds);
    refreshAnnotationWrapper();
}

void PdfRuduAnnotationBase::updateContents(const QString& contents)
{
    RuduExtensions::setContents(_ruduAnnotation, contents);
    refreshAnnotationWrapper();
}

void PdfRuduAnnotationBase::updateModificationDate()
{
    rudu::Annot(_ruduAnnotation).setModificationDate(QDateTime::currentDateTimeUtc());
}

void PdfRuduAnnotationBase::update(const std::shared_ptr<DataPageElementBase>&)
{
    throw InvalidOperationError(QStringLiteral("Update elements not implemented for %1")
            .arg(ruduObject().find("Subtype").asName()->constData()));
}

std::shared_ptr<IAnnotEditArgs> PdfRuduAnnotationBase::edit(const IAnnotEditArgs&)
{
    throw InvalidOperationError(QStringLiteral("Update elements not implemented for %1")
            .arg(ruduObject().find("Subtype").asName()->constData()));
}
