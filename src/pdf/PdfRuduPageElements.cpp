#include <pdf/PdfRuduPage.h>

#include <algorithm>
#include <document/DataViewport.h>
#include <document/SearchQueries.h>
#include <engine/ReadingLimit.h>
#include <framework/Guard.h>
#include <pdf/AnnotationWriting.h>
#include <pdf/DocumentChanges.h>
#include <pdf/MeasureWriting.h>
#include <pdf/PdfRuduDocument.h>
#include <pdf/PdfRuduShapes.h>
#include <pdf/PdfRuduViewport.h>
#include <ranges>
#include <unordered_map>

namespace {

template <class T> T elementAt(const std::vector<T>& elements, int index)
{
    Guard::isInRange(index >= 0 && index < int(elements.size()), "index",
        QStringLiteral("The page has no element at the place %1.").arg(index));
    return elements[std::size_t(index)];
}

template <class T> void renumber(const std::vector<T>& elements)
{
    for (std::size_t i = 0; i < elements.size(); ++i)
        elements[i]->setIndex(int(i));
}

// Inserts the element at its index, or at the end if the index is negative or too large. Returns the position.
template <class T> int insertAtItsIndex(std::vector<T>& elements, const T& element)
{
    const int end = int(elements.size());
    const int index = element->index() < 0 ? end : std::min(element->index(), end);
    elements.insert(elements.begin() + index, element);
    return index;
}

} // namespace

PdfRuduPage::Annotations PdfRuduPage::annotations()
{
    const auto list = _annotations.get();
    return list ? *list : readAnnotations(releasedAnnotations());
}

void PdfRuduPage::reloadAnnotations()
{
    if (const auto known = _annotations.get())
        readAnnotations(*known);
    else
        _hasAnnotations = ruduPage().annotCount() > 0;
}

void PdfRuduPage::updateAfterRepair(DocumentChanges& changes)
{
    _viewports.set(nullptr);
    const auto known = _annotations.get();
    if (known && readAnnotations(*known) != *known)
        changes.annotations(shared_from_this(), PageElementAction::Update);
}

PdfRuduPage::Annotations PdfRuduPage::readAnnotations(const Annotations& known)
{
    rudu::Page page = ruduPage();
    const std::lock_guard lock(page.obj().document()->mutex());
    page.removeInvalidAnnots();
    const std::vector<rudu::Annot> present = page.annots();
    const rudu::ReadingLimit limit(*page.obj().document(), PdfRuduAnnotationBase::maxValuesPerPage);
    Annotations list;
    for (const rudu::Annot& annotation : present) {
        const auto found = std::ranges::find(known, annotation.obj(), &PdfRuduAnnotationBase::ruduObject);
        if (found != known.end())
            (*found)->refreshAnnotationWrapper();
        list.push_back(found != known.end() && !limit.isReached()
                ? *found
                : PdfRuduAnnotationBase::createFrom(annotation, shared_from_this(), int(list.size())));
    }
    setAnnotations(list);
    return list;
}

void PdfRuduPage::setAnnotations(Annotations annotations)
{
    renumber(annotations);
    _hasAnnotations = !annotations.empty();
    _annotations.set(std::make_shared<const Annotations>(std::move(annotations)));
    if (_isReleased) // another thread has called `release` during this edit
        release();
}

std::vector<std::shared_ptr<IPdfAnnotation>> PdfRuduPage::searchAnnotations(const AnnotationSearchQuery& query)
{
    if (const auto list = _annotations.get())
        return query.run({list->begin(), list->end()});
    const auto document = ruduDocument();
    if (isDeletedOrClosed())
        return {};
    const EngineLock engine = document->lockEngine();
    const Annotations list = annotations();
    return query.run({list.begin(), list.end()});
}

std::vector<std::shared_ptr<IPdfWidget>> PdfRuduPage::formFields()
{
    const auto document = ruduDocument();
    if (isDeletedOrClosed())
        return {};
    const EngineLock engine = document->lockEngine();
    const std::vector<rudu::Annot> fields = ruduPage().fields();
    std::unordered_multimap<int, AnnotationPtr> known; // by object number
    for (const AnnotationPtr& annotation : fields.empty() ? Annotations() : annotations())
        known.emplace(annotation->ruduObject().number(), annotation);
    std::vector<std::shared_ptr<IPdfWidget>> widgets;
    for (const rudu::Annot& field : fields) {
        const auto [first, last] = known.equal_range(field.obj().number());
        const auto found =
            std::find_if(first, last, [&](const auto& entry) { return entry.second->ruduAnnotation() == field; });
        if (auto widget = found == last ? nullptr : std::dynamic_pointer_cast<IPdfWidget>(found->second))
            widgets.push_back(std::move(widget));
    }
    return widgets;
}

PdfRuduPage::AnnotationPtr PdfRuduPage::annotation(int index)
{
    return elementAt(annotations(), index);
}

PdfRuduPage::AnnotationPtr PdfRuduPage::liveAnnotation(const IPdfAnnotation& annotation)
{
    const Annotations list = annotations();
    const auto* const object = dynamic_cast<const PdfRuduAnnotationBase*>(&annotation);
    auto found = std::ranges::find(list, object, &AnnotationPtr::get);
    if (found == list.end() && object)
        found = std::ranges::find(list, object->ruduObject(), &PdfRuduAnnotationBase::ruduObject);
    if (found == list.end() && !annotation.id().isEmpty())
        found = std::ranges::find(list, annotation.id(), &PdfRuduAnnotationBase::id);
    return found != list.end() ? *found : nullptr;
}

PdfRuduPage::AnnotationPtr PdfRuduPage::createAnnotation(
    const std::shared_ptr<IPdfAnnotation>& record, const rudu::Obj& appearance)
{
    Annotations list = annotations();
    rudu::Page page = ruduPage();
    rudu::Annot annotation = RuduExtensions::createAnnotation(*page.obj().document(), *record);
    if (appearance) {
        annotation.setAppearance(appearance);
        annotation.addInvisibleText();
    }
    const auto wrapper = PdfRuduAnnotationBase::createFrom(annotation, shared_from_this(), int(list.size()));
    if (const auto markup = std::dynamic_pointer_cast<PdfRuduMarkupBase>(wrapper)) {
        markup->drawIfMissing();
        markup->providePopup();
    }
    page.appendAnnot(annotation);
    list.push_back(wrapper);
    setAnnotations(std::move(list));
    return wrapper;
}

void PdfRuduPage::adopt(const AnnotationPtr& annotation)
{
    const PageRotation before = annotation->page()->rotation();
    annotation->setPage(shared_from_this());
    if (before != rotation()) {
        rudu::Annot(annotation->ruduAnnotation()).keepDisplayedPosition(before, rotation());
        annotation->refreshAnnotationWrapper();
    }
}

void PdfRuduPage::attach(const AnnotationPtr& annotation)
{
    Annotations list = annotations();
    rudu::Page page = ruduPage();
    const auto insert = [&](const AnnotationPtr& one) {
        page.insertAnnot(insertAtItsIndex(list, one), one->ruduAnnotation());
        adopt(one);
        one->setObjectState(PdfObjectState::Attached);
    };
    const Annotations dependents = annotation->detachedPopupsAndReplies();
    annotation->setDetachedPopupsAndReplies({});
    for (const AnnotationPtr& dependent : dependents | std::views::reverse)
        if (dependent->objectState() == PdfObjectState::Detached && dependent->index() >= 0)
            insert(dependent);
    insert(annotation);
    for (const AnnotationPtr& dependent : dependents)
        if (dependent->objectState() == PdfObjectState::Detached)
            insert(dependent);
    setAnnotations(std::move(list));
}

void PdfRuduPage::detach(const AnnotationPtr& annotation)
{
    Annotations list = annotations();
    rudu::Page page = ruduPage();
    const auto remove = [&](const AnnotationPtr& one) {
        const auto found = std::ranges::find(list, one);
        Guard::isTrue(found != list.end(), QStringLiteral("The annotation is not on this page."), "annotation");
        const int index = int(found - list.begin());
        page.removeAnnot(index);
        list.erase(found);
        one->setIndex(index);
        one->setObjectState(PdfObjectState::Detached);
    };
    Annotations removed = PdfRuduAnnotationBase::withPopupsAndReplies(annotation, list);
    std::ranges::for_each(removed, remove);
    removed.erase(removed.begin());
    annotation->setDetachedPopupsAndReplies(std::move(removed));
    setAnnotations(std::move(list));
}

PdfRuduPage::Viewports PdfRuduPage::viewports()
{
    if (const auto list = _viewports.get())
        return *list;
    const rudu::Obj array = ruduPage().obj().find("VP");
    const rudu::ReadingLimit limit(*ruduPage().obj().document(), PdfRuduAnnotationBase::maxValuesPerPage);
    Viewports list;
    for (int i = 0; i < array.size(); ++i)
        list.push_back(std::make_shared<PdfRuduViewport>(array.at(i), shared_from_this(), i));
    setViewports(list);
    return list;
}

std::vector<std::shared_ptr<IPdfViewport>> PdfRuduPage::searchViewports()
{
    if (const auto list = _viewports.get())
        return {list->begin(), list->end()};
    const auto document = ruduDocument();
    if (isDeletedOrClosed())
        return {};
    const EngineLock engine = document->lockEngine();
    const Viewports list = viewports();
    return {list.begin(), list.end()};
}

PdfRuduPage::ViewportPtr PdfRuduPage::viewport(int index)
{
    return elementAt(viewports(), index);
}

void PdfRuduPage::setViewports(Viewports viewports)
{
    renumber(viewports);
    _viewports.set(std::make_shared<const Viewports>(std::move(viewports)));
    if (_isReleased)
        release();
}

PdfRuduPage::ViewportPtr PdfRuduPage::createViewport(
    const std::shared_ptr<IPdfViewport>& record, DocumentChanges& changes)
{
    const auto viewport = insertViewport(record);
    apply(*viewport, changes);
    return viewport;
}

rudu::Obj PdfRuduPage::viewportArray()
{
    rudu::Obj page = ruduPage().obj();
    const rudu::Obj array = page.find("VP");
    return array.isArray() ? array : page.put("VP", rudu::NewArray());
}

PdfRuduPage::ViewportPtr PdfRuduPage::insertViewport(const std::shared_ptr<IPdfViewport>& record)
{
    Viewports list = viewports();
    // Inserts the viewport after those that contain it, because the last viewport around a point determines the scale
    // there.
    const auto isAround = [&](const auto& known) { return known->bounds().contains(record->bounds()); };
    const auto place = std::ranges::find_if(list.rbegin(), list.rend(), isAround).base();
    const int index = int(place - list.begin());
    rudu::Obj dictionary = viewportArray().insert(index, rudu::NewDict());
    RuduExtensions::write(dictionary, *record);
    const auto viewport = std::make_shared<PdfRuduViewport>(dictionary, shared_from_this(), index);
    list.insert(place, viewport);
    setViewports(std::move(list));
    return viewport;
}

void PdfRuduPage::attach(const ViewportPtr& viewport, DocumentChanges& changes)
{
    Viewports list = viewports();
    viewportArray().insert(insertAtItsIndex(list, viewport), viewport->ruduObject());
    viewport->setPage(shared_from_this());
    viewport->setObjectState(PdfObjectState::Attached);
    setViewports(std::move(list));
    apply(*viewport, changes);
}

void PdfRuduPage::detach(const ViewportPtr& viewport)
{
    Viewports list = viewports();
    const auto found = std::ranges::find(list, viewport);
    Guard::isTrue(found != list.end(), QStringLiteral("The viewport is not on this page."), "viewport");
    ruduPage().obj().find("VP").eraseAt(int(found - list.begin()));
    list.erase(found);
    viewport->setObjectState(PdfObjectState::Detached);
    setViewports(std::move(list));
}

// Applies the scale of a viewport to the measurements in it, except for those in a smaller viewport with its own scale.
void PdfRuduPage::apply(const PdfRuduViewport& viewport, DocumentChanges& changes)
{
    const auto measure = viewport.measurement();
    const Viewports list = viewports();
    const std::vector<std::shared_ptr<IPdfViewport>> regions(list.begin(), list.end());
    for (const AnnotationPtr& annotation : annotations()) {
        const auto shape = std::dynamic_pointer_cast<PdfRuduShapeBase>(annotation);
        if (!measure || !shape || !shape->measure()
            || DataViewport::findScale(regions, shape->measuredArea()) != measure)
            continue;
        ElementChangeArgs& args = changes.annotations(shared_from_this(), PageElementAction::Update);
        args.addRegion(shape->bounds());
        shape->modifyMeasurement(*measure);
        args.addElement(shape);
    }
}
