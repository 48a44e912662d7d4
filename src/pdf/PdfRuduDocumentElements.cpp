#include <pdf/PdfRuduDocument.h>

#include <algorithm>
#include <document/DataAnnotationBase.h>
#include <document/DataMeasure.h>
#include <document/DataViewport.h>
#include <document/DocumentExtensions.h>
#include <map>
#include <pdf/AppearanceWriting.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/PdfRuduShapes.h>
#include <pdf/PdfRuduViewport.h>

namespace {

using Elements = PdfRuduDocument::Elements;
using ElementPtr = std::shared_ptr<PdfRuduElementBase>;
using PagePtr = std::shared_ptr<PdfRuduPage>;

std::shared_ptr<PdfRuduAnnotationBase> asAnnotation(const std::shared_ptr<IPdfElement>& element)
{
    return std::dynamic_pointer_cast<PdfRuduAnnotationBase>(element);
}

std::shared_ptr<PdfRuduViewport> asViewport(const std::shared_ptr<IPdfElement>& element)
{
    return std::dynamic_pointer_cast<PdfRuduViewport>(element);
}

// Returns the current C++ object for an element of the document, which may differ from the given one.
ElementPtr liveElement(const PdfRuduDocument& document, const std::shared_ptr<IPdfElement>& element)
{
    Guard::isNotNull(element, "element");
    const PagePtr page = document.livePage(element->page());
    ElementPtr live;
    if (const auto annotation = asAnnotation(element))
        live = page->liveAnnotation(*annotation);
    else if (const auto viewport = asViewport(element); viewport && std::ranges::count(page->viewports(), viewport))
        live = viewport;
    Guard::isTrue(live != nullptr, QStringLiteral("The element is on no page of this document."), "element");
    return live;
}

// Returns the element that the record updates: the annotation from which it was created or, if there is none, the
// element at its index.
ElementPtr targetOf(const PdfRuduDocument& document, const std::shared_ptr<DataPageElementBase>& record)
{
    Guard::isNotNull(record, "record");
    const auto annotation = std::dynamic_pointer_cast<DataAnnotationBase>(record);
    if (annotation && asAnnotation(annotation->associatedAnnotation()))
        return liveElement(document, annotation->associatedAnnotation());
    const PagePtr page = document.livePage(record->page());
    if (annotation)
        return page->annotation(record->index());
    return page->viewport(record->index());
}

std::vector<ElementPtr> liveElements(const PdfRuduDocument& document, const Elements& elements)
{
    std::vector<ElementPtr> live;
    for (const auto& element : elements)
        live.push_back(liveElement(document, element));
    return live;
}

// Throws unless this is a record of a supported type, or an annotation or viewport of this document. Its page must be
// part of the document.
void requireAddable(const PdfRuduDocument& document, const std::shared_ptr<IPdfElement>& element)
{
    Guard::isNotNull(element, "element");
    const auto record = std::dynamic_pointer_cast<IPdfAnnotation>(element);
    const bool isKnown = element->objectState() == PdfObjectState::New
        ? record ? isMarkup(record->type()) : element->objectType() == PdfObjectType::Viewport
        : asAnnotation(element) || asViewport(element);
    Guard::isTrue(isKnown, QStringLiteral("Nothing of this kind can be put on a page."), "element");
    (void)document.livePage(element->page());
}

void attach(const PagePtr& page, const std::shared_ptr<IPdfElement>& element, DocumentChanges& changes)
{
    if (const auto annotation = asAnnotation(element))
        page->attach(annotation);
    else
        page->attach(asViewport(element), changes);
}

void detach(const ElementPtr& element)
{
    if (const auto annotation = asAnnotation(element))
        element->ruduPage()->detach(annotation);
    else
        element->ruduPage()->detach(asViewport(element));
}

// Adds the areas of popups and replies, which have to be redrawn, too, because they are added and removed together with
// their annotation.
void addDependentRegions(const ElementPtr& element, ElementChangeArgs& args)
{
    if (const auto annotation = asAnnotation(element))
        for (const auto& dependent : annotation->detachedPopupsAndReplies())
            if (!dependent->isHidden())
                args.addRegion(dependent->bounds());
}

// Sets the indexes of the popups and replies of an annotation that moves to another page. They are added at the end of
// that page, because their previous index would change the order of other annotations. When the move is undone
// (`isUndo`), they return to their previous index.
void setDependentIndexes(const ElementPtr& element, bool isUndo)
{
    const auto annotation = asAnnotation(element);
    if (!annotation)
        return;
    for (const auto& dependent : annotation->detachedPopupsAndReplies()) {
        std::vector<int>& indexes = dependent->previousIndexes;
        if (!isUndo)
            indexes.push_back(dependent->index());
        dependent->setIndex(isUndo && !indexes.empty() ? indexes.back() : -1);
        if (isUndo && !indexes.empty())
            indexes.pop_back();
    }
}

// Creates an appearance stream in this document from the appearance of the record. Returns null if that is empty.
rudu::Obj importAppearance(rudu::PDFDoc& engine, const std::shared_ptr<IPdfElement>& record)
{
    const auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(record);
    const auto appearance = annotation ? annotation->appearance() : nullptr;
    const auto own = std::dynamic_pointer_cast<const DataAppearance>(appearance);
    return own && own->isEmpty() ? rudu::Obj() : RuduExtensions::createAppearance(engine, appearance);
}

// Returns the scale at this position, or null if the user has not chosen one there.
std::shared_ptr<const IPdfMeasure> chosenScale(PdfRuduPage& page, const Rectangle2D& place)
{
    const auto viewports = page.viewports();
    const auto scale = DataViewport::findScale({viewports.begin(), viewports.end()}, place);
    const bool isChosen = scale && !DataMeasure::isDefaultInOtherUnits(*scale, true)
        && !DataMeasure::isDefaultInOtherUnits(*scale, false);
    return isChosen ? scale : nullptr;
}

// Applies the scale at the new position to a measurement that comes from another page, if the user has chosen a scale
// there.
void applyScaleOfPage(const std::shared_ptr<IPdfElement>& element, PdfRuduPage& page)
{
    const auto shape = std::dynamic_pointer_cast<PdfRuduShapeBase>(element);
    if (!shape || !shape->measure())
        return;
    if (const auto scale = chosenScale(page, shape->measuredArea()))
        shape->modifyMeasurement(*scale);
}

// Calls `change`, which changes the position or the points of a measurement. If the center moves to a region with
// another scale, updates the measurement to that scale, and returns its previous one. Otherwise returns null.
template <class F> std::shared_ptr<const IPdfMeasure> changeMeasured(PdfRuduShapeBase& shape, F change)
{
    const auto scaleAround = [&] {
        const Point2D middle = shape.bounds().center();
        return chosenScale(*shape.ruduPage(), {middle, middle});
    };
    const auto measure = shape.measure();
    const auto before = scaleAround();
    change();
    const auto now = scaleAround();
    if (!now || now == before)
        return nullptr;
    shape.modifyMeasurement(*now);
    return measure;
}

std::shared_ptr<IPdfElement> createOn(const PagePtr& page, const std::shared_ptr<IPdfElement>& record,
    const rudu::Obj& appearance, DocumentChanges& changes)
{
    if (const auto annotation = std::dynamic_pointer_cast<IPdfAnnotation>(record)) {
        const auto created = page->createAnnotation(annotation, appearance);
        const auto copy = std::dynamic_pointer_cast<DataAnnotationBase>(record);
        if (const auto source = copy ? copy->associatedAnnotation() : nullptr; source && source->page() != page)
            applyScaleOfPage(created, *page);
        return created;
    }
    return page->createViewport(std::dynamic_pointer_cast<IPdfViewport>(record), changes);
}

// Stable sort by index.
template <class T> std::vector<T> sortedByIndex(const std::vector<T>& elements)
{
    std::multimap<int, T> byIndex;
    for (const T& element : elements)
        byIndex.emplace(element->index(), element);
    std::vector<T> ordered;
    for (const auto& [index, element] : byIndex)
        ordered.push_back(element);
    return ordered;
}

// Calls `change`, and reports the previous and the new bounds of the element.
template <class F> void changeElement(const ElementPtr& element, DocumentChanges& changes, F change)
{
    ElementChangeArgs& args = *changes.elements(element->objectType(), element->ruduPage(), PageElementAction::Update);
    args.addRegion(element->bounds());
    change();
    args.addElement(element);
}

// Changes the points of a shape. Unlike `changeElement`, only reports the changed regions, which is sufficient to
// redraw the shape and the selection frame.
template <class F> void reshape(PdfRuduShapeBase& shape, DocumentChanges& changes, F change)
{
    shape.updateModificationDate();
    ElementChangeArgs& args = changes.annotations(shape.ruduPage(), PageElementAction::Update);
    args.addRegion(shape.bounds());
    if (shape.measure())
        changeMeasured(shape, change);
    else
        change();
    args.addRegion(shape.bounds());
}

std::shared_ptr<const PdfRuduAppearance> asRuduAppearance(const std::shared_ptr<const IPdfAppearance>& appearance)
{
    auto ruduAppearance = std::dynamic_pointer_cast<const PdfRuduAppearance>(appearance);
    Guard::isTrue(ruduAppearance != nullptr, QStringLiteral("The appearance is not one of a document."), "appearance");
    return ruduAppearance;
}

} // namespace

PdfRuduDocument::Elements PdfRuduDocument::addElements(const Elements& records)
{
    for (const auto& record : records)
        requireAddable(*this, record);
    Elements elements = sortedByIndex(records);
    prepareEdit();
    // Creates the appearances before `edit` locks this document. Copying one from another document locks both
    // documents, and could cause a deadlock if this one were locked already.
    std::vector<rudu::Obj> appearances;
    for (const auto& element : elements)
        appearances.push_back(
            element->objectState() == PdfObjectState::New ? importAppearance(*ruduDocument(), element) : rudu::Obj());
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        for (std::size_t i = 0; i < elements.size(); ++i) {
            auto& element = elements[i];
            if (element->objectState() == PdfObjectState::Attached)
                continue;
            const PagePtr page = livePage(element->page());
            const auto args = changes.elements(element->objectType(), page, PageElementAction::Add);
            if (element->objectState() == PdfObjectState::New)
                element = createOn(page, element, appearances[i], changes);
            else {
                addDependentRegions(std::dynamic_pointer_cast<PdfRuduElementBase>(element), *args);
                attach(page, element, changes);
            }
            args->addElement(element);
        }
        changes.document();
    });
    return elements;
}

void PdfRuduDocument::insertViewport(const std::shared_ptr<IPdfViewport>& record)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const PagePtr page = livePage(record->page());
        const auto covers = [&](const auto& viewport) { return viewport->bounds().contains(record->bounds()); };
        if (std::ranges::any_of(page->viewports(), covers))
            return;
        changes.viewports(page, PageElementAction::Add).addElement(page->insertViewport(record));
        changes.document();
    });
}

void PdfRuduDocument::attachElements(const Elements& elements)
{
    addElements(elements);
}

void PdfRuduDocument::detachElements(const Elements& elements)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        auto live = sortedByIndex(liveElements(*this, elements));
        // Starts with the last element, so that each keeps its original index, and can be restored there.
        std::ranges::reverse(live);
        for (const ElementPtr& element : live) {
            if (element->objectState() == PdfObjectState::Detached)
                continue; // a popup that was removed with its annotation
            const PagePtr page = element->ruduPage();
            detach(element);
            const auto args = changes.elements(element->objectType(), page, PageElementAction::Remove);
            args->addElement(element);
            addDependentRegions(element, *args);
        }
        changes.document();
    });
}

void PdfRuduDocument::moveElements(const std::vector<ElementMoveRequest>& items)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        struct Move {
            ElementPtr element;
            const ElementMoveRequest* item;
            PagePtr source;
            bool isCut; // detached from its page, and stays so after the move
        };
        std::vector<Move> moves;
        std::vector<ElementPtr> movedElements;
        for (const ElementMoveRequest& item : items)
            if (item.targetPage >= 1 && item.targetPage <= pageCount()) {
                const auto annotation = asAnnotation(item.element);
                const bool isCut = annotation && annotation->objectState() == PdfObjectState::Detached;
                const ElementPtr element = isCut ? annotation : liveElement(*this, item.element);
                moves.push_back({element, &item, livePage(element->page()), isCut});
                if (!isCut)
                    movedElements.push_back(element);
            }
        // The undo of a move also restores the previous scale of a measured shape. This happens before the shape is
        // moved back, because `modifyMeasurement` finds the original appearance only at the position where it was
        // replaced, and draws new labels upright for the current page.
        for (const auto& [element, item, source, isCut] : moves) {
            const auto shape = std::dynamic_pointer_cast<PdfRuduShapeBase>(element);
            if (!shape || !item->measure || source == livePage(item->targetPage))
                continue;
            if (!isCut)
                changes.annotations(source, PageElementAction::Remove).addRegion(shape->bounds());
            shape->modifyMeasurement(*item->measure);
        }
        movedElements = sortedByIndex(movedElements);
        std::ranges::reverse(movedElements); // keeps the original indexes, as in `detachElements`
        for (const ElementPtr& element : movedElements)
            if (element->objectState() != PdfObjectState::Detached)
                detach(element);
        for (const auto& [element, item, source, isCut] : moves) {
            const PagePtr target = livePage(item->targetPage);
            if (isCut) {
                setDependentIndexes(element, item->targetIndex >= 0);
                element->setIndex(item->targetIndex);
                target->adopt(asAnnotation(element));
                continue;
            }
            // A popup or reply may have been added to the page again together with its annotation.
            if (element->objectState() != PdfObjectState::Detached)
                detach(element);
            const auto args = changes.elements(element->objectType(), source, PageElementAction::Remove);
            args->addElement(element);
            addDependentRegions(element, *args);
            addDependentRegions(element, *changes.elements(element->objectType(), target, PageElementAction::Add));
            if (source != target)
                setDependentIndexes(element, item->targetIndex >= 0);
            element->setIndex(item->targetIndex);
            attach(target, element, changes);
        }
        // This is a separate loop, so that all elements are on a page again even if drawing one of them fails.
        for (const auto& [element, item, source, isCut] : moves) {
            const PagePtr target = element->ruduPage();
            const Matrix2D rotation = rotationBetween(*source, *target);
            const Point2D center = element->bounds().center();
            // Notes are always displayed upright, so they are moved but not rotated.
            const bool isNote = std::dynamic_pointer_cast<IPdfNote>(element) != nullptr;
            element->transform((isNote ? Matrix2D::createTranslation(center.transform(rotation) - center) : rotation)
                * Matrix2D::createTranslation(item->offset));
            if (source != target && !item->measure)
                applyScaleOfPage(element, *target);
            if (!isCut)
                changes.elements(element->objectType(), target, PageElementAction::Add)->addElement(element);
        }
        changes.document();
    });
}

PdfRuduDocument::Measures PdfRuduDocument::transformElements(
    const Elements& elements, const Matrix2D& matrix, const Measures& measuresToRestore)
{
    Guard::isTrue(matrix.tryInvert().has_value(),
        QStringLiteral("The transformation would leave nothing that could be brought back."), "matrix");
    Measures replaced(elements.size());
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const std::vector<ElementPtr> live = liveElements(*this, elements);
        for (std::size_t i = 0; i < live.size(); ++i)
            changeElement(live[i], changes, [&] {
                if (const auto annotation = asAnnotation(live[i]))
                    annotation->updateModificationDate();
                const auto shape = std::dynamic_pointer_cast<PdfRuduShapeBase>(live[i]);
                if (shape && shape->measure() && measuresToRestore.empty()) {
                    replaced[i] = changeMeasured(*shape, [&] { shape->transform(matrix); });
                    return;
                }
                // Undo also restores the previous scale. This happens before the shape is transformed back, because
                // `modifyMeasurement` finds the original appearance only at the position where it was replaced.
                if (shape && !measuresToRestore.empty() && measuresToRestore[i])
                    shape->modifyMeasurement(*measuresToRestore[i]);
                live[i]->transform(matrix);
            });
        changes.document();
    });
    return replaced;
}

void PdfRuduDocument::updateElements(const std::vector<std::shared_ptr<DataPageElementBase>>& records)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        std::vector<ElementPtr> targets;
        for (const auto& record : records)
            targets.push_back(targetOf(*this, record));
        for (std::size_t i = 0; i < targets.size(); ++i)
            changeElement(targets[i], changes, [&] { targets[i]->update(records[i]); });
        changes.document();
    });
}

void PdfRuduDocument::update(const std::vector<std::shared_ptr<DataAnnotationBase>>& updates)
{
    updateElements({updates.begin(), updates.end()});
}

std::vector<std::shared_ptr<const IAnnotEditArgs>> PdfRuduDocument::editAnnots(
    const std::vector<std::shared_ptr<const IAnnotEditArgs>>& args)
{
    std::vector<std::shared_ptr<const IAnnotEditArgs>> inverse;
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        std::vector<std::pair<std::shared_ptr<PdfRuduAnnotationBase>, const IAnnotEditArgs*>> edits;
        for (const auto& arg : args)
            if (arg->hasChanges())
                edits.emplace_back(arg->annotation ? asAnnotation(liveElement(*this, arg->annotation))
                                                   : livePage(arg->pageNumber)->annotation(arg->index),
                    arg.get());
        for (const auto& [annotation, arg] : edits) {
            const Rectangle2D bounds = annotation->bounds();
            const auto previous = annotation->edit(*arg);
            previous->annotation = annotation;
            inverse.push_back(previous);
            if (!previous->hasChanges())
                continue;
            annotation->updateModificationDate();
            annotation->refreshAnnotationWrapper();
            ElementChangeArgs& change = changes.annotations(annotation->ruduPage(), PageElementAction::Update);
            change.addRegion(bounds);
            change.addElement(annotation);
        }
    });
    return inverse;
}

void PdfRuduDocument::modifyLinePoints(const std::shared_ptr<IPdfLine>& markup, const Line2D& line)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const auto live = std::dynamic_pointer_cast<PdfRuduLine>(liveElement(*this, markup));
        reshape(*live, changes, [&] { live->modifyLine(line); });
    });
}

void PdfRuduDocument::modifyShape(const std::shared_ptr<IPdfPolygon>& markup, const Polygon2D& shape)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const auto live = std::dynamic_pointer_cast<PdfRuduPolygon>(liveElement(*this, markup));
        reshape(*live, changes, [&] { live->modifyShape(shape); });
    });
}

void PdfRuduDocument::remove(const std::shared_ptr<IPdfAnnotation>& annotation)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        const PagePtr page = livePage(annotation->page());
        const auto live = page->liveAnnotation(*annotation);
        if (!live)
            return;
        page->detach(live);
        changes.annotations(page, PageElementAction::Remove).addElement(live);
    });
}

std::vector<Path2D> PdfRuduDocument::getPaths(const std::shared_ptr<const IPdfAppearance>& appearance)
{
    const EngineLock engine = lockEngine();
    return asRuduAppearance(appearance)->readPaths();
}

std::vector<std::shared_ptr<const IPdfImage>> PdfRuduDocument::getImages(
    const std::shared_ptr<const IPdfAppearance>& appearance)
{
    const EngineLock engine = lockEngine();
    return asRuduAppearance(appearance)->readImages();
}
