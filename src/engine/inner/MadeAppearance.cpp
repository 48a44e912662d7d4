#include <engine/inner/MadeAppearance.h>

#include <engine/inner/Document.h>
#include <engine/inner/LoadedPage.h>

namespace rudu::inner {

void makeAppearance(const Page& page, const Annot& annot)
{
    PDFDoc& document = *page.obj().document();
    const EditLock lock(document);
    // In a document without any change MuPDF draws only for itself, and forgets it again. So this one comes first.
    annot.obj().put("P", page.obj());
    const LoadedPage loaded(page);
    edit(document, [&](fz_context* context, auto) {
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
        makeIn(pdf_first_annot(context, loaded.get()), pdf_next_annot);
        makeIn(pdf_first_widget(context, loaded.get()), pdf_next_widget);
    });
}

} // namespace rudu::inner
