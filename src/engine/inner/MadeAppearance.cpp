#include <engine/inner/MadeAppearance.h>

#include <engine/inner/Document.h>

namespace rudu::inner {

void makeAppearance(const Page& page, const Annot& annot)
{
    PDFDoc& document = *page.obj().document();
    const EditLock lock(document);
    const int index = page.number() - 1;
    using PageHold = std::unique_ptr<fz_page, Drop<fz_drop_page>>;
    const PageHold loaded(edit(
        document, [&](fz_context* context, pdf_document* pdf) { return &pdf_load_page(context, pdf, index)->super; }));
    edit(document, [&](fz_context* context, auto) {
        pdf_page* const pdfPage = pdf_page_from_fz_page(context, loaded.get());
        pdf_obj* const wanted = raw(annot.obj());
        const auto isWanted = [&](pdf_obj* object) {
            const int number = pdf_to_num(context, object);
            return object == wanted || (number > 0 && number == pdf_to_num(context, wanted));
        };
        const auto makeIn = [&](pdf_annot* shown, pdf_annot* (*next)(fz_context*, pdf_annot*)) {
            for (; shown; shown = next(context, shown))
                if (isWanted(pdf_annot_obj(context, shown))) {
                    pdf_annot_request_resynthesis(context, shown);
                    pdf_update_annot(context, shown);
                }
        };
        makeIn(pdf_first_annot(context, pdfPage), pdf_next_annot);
        makeIn(pdf_first_widget(context, pdfPage), pdf_next_widget);
    });
}

} // namespace rudu::inner
