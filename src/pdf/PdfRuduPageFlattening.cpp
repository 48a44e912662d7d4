#include <pdf/PdfRuduPage.h>

#include <algorithm>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <ranges>

namespace {

bool isFlattened(const rudu::Annot& annotation, bool includeForms)
{
    switch (annotation.type()) {
    case rudu::AnnotType::Text:
    case rudu::AnnotType::Link:
    case rudu::AnnotType::FileAttachment:
    case rudu::AnnotType::Popup: // removed with its annotation
        return false;
    case rudu::AnnotType::Widget:
        return includeForms;
    default:
        return annotation.isValid();
    }
}

bool isCleared(const rudu::Annot& annotation)
{
    switch (annotation.type()) {
    case rudu::AnnotType::Link:
    case rudu::AnnotType::Widget:
    case rudu::AnnotType::Popup: // removed and restored with its annotation
        return false;
    default:
        return annotation.isValid();
    }
}

} // namespace

PdfRuduPage::Annotations PdfRuduPage::clearAnnotations(DocumentChanges& changes)
{
    Annotations cleared = annotations();
    std::erase_if(cleared, [](const AnnotationPtr& annotation) { return !isCleared(annotation->ruduAnnotation()); });
    // Removes the last annotation first, so that each one keeps its original index, and can be restored there.
    for (const AnnotationPtr& annotation : cleared | std::views::reverse)
        if (annotation->objectState() == PdfObjectState::Attached) // a reply may have been removed with its annotation
            detach(annotation);
    for (const AnnotationPtr& annotation : cleared)
        changes.annotations(shared_from_this(), PageElementAction::Remove).addElement(annotation);
    return cleared;
}

void PdfRuduPage::flattenAnnotations(bool includeForms, DocumentChanges& changes)
{
    Annotations flattened = annotations();
    std::erase_if(flattened, [includeForms](const AnnotationPtr& annotation) {
        return !isFlattened(annotation->ruduAnnotation(), includeForms);
    });
    flattenAnnotations(std::move(flattened), changes);
}

void PdfRuduPage::flattenAnnotations(Annotations flattened, DocumentChanges& changes)
{
    // Hidden annotations are kept, because flattening would delete them without drawing them into the page.
    std::erase_if(flattened, [](const AnnotationPtr& annotation) { return annotation->ruduAnnotation().isHidden(); });
    if (flattened.empty())
        return;
    std::vector<rudu::Annot> flat;
    std::ranges::transform(flattened, std::back_inserter(flat), &PdfRuduAnnotationBase::ruduAnnotation);
    rudu::Page page = ruduPage();
    page.flatten(flat);
    // Keeps the C++ objects of the remaining annotations, which are still in the same order. Flattening has also
    // removed the popups of the flattened annotations.
    const std::vector<rudu::Annot> present = page.annots();
    Annotations left;
    for (const AnnotationPtr& annotation : annotations())
        if (left.size() < present.size() && annotation->ruduAnnotation() == present[left.size()])
            left.push_back(annotation);
    setAnnotations(std::move(left));
    for (const AnnotationPtr& annotation : flattened) {
        annotation->setObjectState(PdfObjectState::Detached);
        changes.annotations(shared_from_this(), PageElementAction::Flatten).addElement(annotation);
    }
}
