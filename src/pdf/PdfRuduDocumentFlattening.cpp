#include <pdf/PdfRuduDocument.h>

#include <algorithm>
#include <map>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduAnnotationBase.h>
#include <pdf/PdfRuduPage.h>

std::vector<std::shared_ptr<IPdfAnnotation>> PdfRuduDocument::clearAnnotations(const std::set<quint32>& pages)
{
    std::vector<std::shared_ptr<IPdfAnnotation>> cleared;
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        for (const quint32 pageNumber : pages)
            if (pageNumber >= 1 && pageNumber <= pageCount())
                std::ranges::copy(livePage(pageNumber)->clearAnnotations(changes), std::back_inserter(cleared));
    });
    return cleared;
}

void PdfRuduDocument::flattenAnnotations(const std::set<quint32>& pages, bool includeForms)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        std::vector<std::shared_ptr<PdfRuduPage>> live; // looked up first, so that an invalid number changes nothing
        for (const quint32 pageNumber : pages)
            live.push_back(livePage(pageNumber));
        for (const auto& page : live)
            page->flattenAnnotations(includeForms, changes);
    });
}

void PdfRuduDocument::flattenAnnotations(const std::vector<std::shared_ptr<IPdfAnnotation>>& annotations)
{
    edit([&](rudu::PDFDoc&, DocumentChanges& changes) {
        std::map<quint32, PdfRuduPage::Annotations> live; // by page number
        for (const auto& annotation : annotations) {
            const auto page = livePage(annotation->page());
            const auto flattened = page->liveAnnotation(*annotation);
            Guard::isTrue(flattened != nullptr, QStringLiteral("The annotation is not on its page."), "annotations");
            auto& ofPage = live[page->pageNumber()];
            if (!std::ranges::count(ofPage, flattened)) // duplicates would be painted twice
                ofPage.push_back(flattened);
        }
        for (auto& [pageNumber, flattened] : live)
            livePage(pageNumber)->flattenAnnotations(std::move(flattened), changes);
    });
}
