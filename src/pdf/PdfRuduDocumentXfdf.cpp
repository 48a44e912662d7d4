#include <pdf/PdfRuduDocument.h>

#include <engine/FDFDoc.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PdfRuduPage.h>
#include <pdf/RuduExtensions.h>

namespace {

rudu::FDFDoc readXfdf(const QString& content)
{
    try {
        return rudu::FDFDoc::fromXfdf(content.toUtf8());
    } catch (const Error&) {
        RuduExtensions::log(std::current_exception()); // tells the line
        throw ArgumentError(QStringLiteral("Invalid XFDF."), QStringLiteral("content"));
    }
}

} // namespace

QString PdfRuduDocument::exportXfdf()
{
    const EngineHold engine = holdEngine();
    rudu::FDFDoc annotations = rudu::FDFDoc::extract(*engine);
    annotations.setPdfFileName(fileName());
    return QString::fromUtf8(annotations.toXfdf());
}

void PdfRuduDocument::importXfdf(const QString& content)
{
    const rudu::FDFDoc annotations = readXfdf(content);
    edit([&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        changes.documentLayout();
        annotations.mergeInto(engine);
        for (const auto& page : livePages()) {
            const bool hadAnnotations = page->hasAnnotations();
            page->reloadAnnotations();
            if (hadAnnotations || page->hasAnnotations())
                changes.annotations(page, PageElementAction::Update);
        }
    });
}
