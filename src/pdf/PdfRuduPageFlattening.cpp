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
    case rudu::AnnotType::Popup: // goes with its annotation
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
    case rudu::AnnotType::Popup: // goes with its annotation, and comes back with it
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
    // From the last one on, so that each keeps the place that it had.
    for (const AnnotationPtr& annotation : cleared | std::views::reverse)
        detach(annotation);
    for (const AnnotationPtr& annotation : cleared)
        changes.annotations(shared_from_this(), PageElementAction::Remove).addElement(annotation);
    return cleared;
}

void PdfRuduPage::flattenAnnotations(bool includeForms, DocumentChanges& changes)
{
    for (const AnnotationPtr& annotation : Annotations(annotations()))
        if (isFlattened(annotation->ruduAnnotation(), includeForms))
            flattenAnnotation(annotation, changes);
}

void PdfRuduPage::flattenAnnotation(const AnnotationPtr& annotation, DocumentChanges& changes)
{
    const rudu::Annot& flat = annotation->ruduAnnotation();
    if (flat.isHidden())
        return; // nothing of it would be left
    const rudu::Annot popup(flat.obj().find("Popup"));
    ruduPage().flatten(flat);
    Annotations left = annotations();
    std::erase_if(
        left, [&](const AnnotationPtr& other) { return other == annotation || other->ruduAnnotation() == popup; });
    setAnnotations(std::move(left));
    changes.annotations(shared_from_this(), PageElementAction::Flatten).addElement(annotation);
}
