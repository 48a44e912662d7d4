#include <engine/inner/LoadedPage.h>

#include <engine/inner/MadeAppearance.h>
#include <engine/inner/PageTree.h>

namespace rudu::inner {

namespace {

LoadedPage load(const Page& page, bool isForDocument)
{
    const WithoutEndlessDrawings guard(page, isForDocument);
    PageTree pages(*page.obj().document());
    const auto indexOf = [&] {
        const int number = pages.numberOf(page);
        if (number == 0)
            throw InvalidOperationError(QStringLiteral("The page has no place in its document: insert it first."));
        return number - 1;
    };
    pdf_document* const pdf = Access::pdf(*page.obj().document());
    try {
        return {pdf, indexOf()};
    } catch (const EngineError&) {
        // MuPDF walks through the tree by itself, and meets damage that we could pass over.
        pages.straighten();
        return {pdf, indexOf()};
    }
}

} // namespace

LoadedPage::LoadedPage(const Page& page, bool isForDocument) : LoadedPage(load(page, isForDocument)) { }

LoadedPage::LoadedPage(pdf_document* pdf, int index)
    : _page(call([&](fz_context* context) { return &pdf_load_page(context, pdf, index)->super; }))
{
}

fz_matrix LoadedPage::toPageSpace() const
{
    fz_matrix upright = fz_identity;
    call([&](fz_context* context) { pdf_page_transform(context, get(), nullptr, &upright); });
    return fz_invert_matrix(upright);
}

} // namespace rudu::inner
