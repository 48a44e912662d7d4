#include <engine/inner/LoadedPage.h>

#include <engine/inner/Document.h>

namespace rudu::inner {

namespace {

int indexOf(const Page& page)
{
    const int number = page.number();
    if (number == 0)
        throw InvalidOperationError(QStringLiteral("The page has no place in its document: insert it first."));
    return number - 1;
}

} // namespace

LoadedPage::LoadedPage(const Page& page) : LoadedPage(Access::pdf(*page.obj().document()), indexOf(page)) { }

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
