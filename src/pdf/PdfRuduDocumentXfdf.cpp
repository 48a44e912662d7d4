#include <pdf/PdfRuduDocument.h>

#include <engine/FDFDoc.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduMarkupBase.h>
#include <pdf/PdfRuduPage.h>
#include <pdf/RuduExtensions.h>
#include <unordered_set>

namespace {

rudu::FDFDoc readXfdf(const QByteArray& content)
{
    try {
        return rudu::FDFDoc::fromXfdf(content);
    } catch (const Error&) {
        // Logs the line number of the error, which ArgumentError does not contain.
        RuduExtensions::log(std::current_exception());
        throw ArgumentError(QStringLiteral("Invalid XFDF."), QStringLiteral("content"));
    }
}

// Generates missing appearances, because XFDF files by other software may not contain any.
void generateMissingAppearances(PdfRuduPage& page, const std::vector<rudu::Annot>& added)
{
    std::unordered_set<int> undrawn;
    for (const rudu::Annot& annot : added)
        if (!annot.appearance())
            undrawn.insert(annot.obj().number());
    if (undrawn.empty())
        return;
    for (const auto& annotation : page.annotations())
        if (const auto markup = std::dynamic_pointer_cast<PdfRuduMarkupBase>(annotation);
            markup && undrawn.contains(markup->ruduObject().number()))
            markup->drawIfMissing();
}

} // namespace

QString PdfRuduDocument::exportXfdf(const QString& documentName)
{
    const EngineLock engine = lockEngine();
    rudu::FDFDoc annotations = rudu::FDFDoc::extract(*engine);
    annotations.setPdfFileName(documentName);
    return QString::fromUtf8(annotations.toXfdf());
}

int PdfRuduDocument::importXfdf(const QByteArray& content)
{
    const rudu::FDFDoc annotations = readXfdf(content);
    int skippedCount = 0;
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        changes.documentLayout();
        skippedCount = annotations.countAfter(engine.pageCount());
        const auto added = annotations.mergeInto(engine);
        for (const auto& [pageNumber, annots] : added)
            for (rudu::Annot annot : annots)
                if (!annot.appearance())
                    annot.refreshNoteAppearance();
        for (const auto& page : livePages()) {
            const bool hadAnnotations = page->hasAnnotations();
            page->reloadAnnotations();
            if (const auto found = added.find(int(page->pageNumber())); found != added.end())
                generateMissingAppearances(*page, found->second);
            if (hadAnnotations || page->hasAnnotations())
                changes.annotations(page, PageElementAction::Update);
        }
    });
    return skippedCount;
}
