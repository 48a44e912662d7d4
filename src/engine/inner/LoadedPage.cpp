#include <engine/inner/LoadedPage.h>

#include <engine/inner/MadeAppearance.h>
#include <engine/inner/PageTree.h>

#include <algorithm>

namespace rudu::inner {

namespace {

// Temporarily changes entries that MuPDF does not support. It cannot load a page if the /Parent entries of a field form
// a cycle, or if the state (/AS) of a check box is not a name. It ignores a state that is an indirect object, and does
// not draw fields without any name (/T).
std::forward_list<LentEntry> withoutWhatIsRefused(const Page& page)
{
    std::forward_list<LentEntry> lent;
    for (const Annot& annot : page.annots()) {
        const Obj node = annot.obj();
        if (const Obj state = node.find("AS"); state && (!state.asName() || state.number() > 0))
            lent.emplace_front(
                node, "AS", state.asName() ? makeObject(*node.document(), Name{*state.asName()}).get() : nullptr);
        std::vector<Obj> way = {node};
        while (const Obj above = way.back().find("Parent")) {
            if (way.size() == deepestObject || std::ranges::find(way, above) != way.end()) {
                lent.emplace_front(way.back(), "Parent", nullptr);
                break;
            }
            way.push_back(above);
        }
        // Added to the topmost ancestor, because MuPDF does not look for a field's value above its name.
        if (annot.type() == AnnotType::Widget && !inheritedValue(node, "T") && way.back().isDict())
            lent.emplace_front(way.back(), "T", makeObject(*node.document(), QString()).get());
    }
    return lent;
}

} // namespace

LoadedPage::LoadedPage(const Page& page, bool isForDocument)
    : _mended(withoutWhatIsRefused(page)), _page(load(page, isForDocument))
{
}

LoadedPage::Hold LoadedPage::load(const Page& page, bool isForDocument)
{
    const WithoutEndlessDrawings guard(page, isForDocument);
    PageTree pages(*page.obj().document());
    pdf_document* const pdf = Access::pdf(*page.obj().document());
    const auto loadFromTree = [&] {
        const int number = pages.numberOf(page);
        if (number == 0)
            throw InvalidOperationError(QStringLiteral("The page has no place in its document: insert it first."));
        return Hold(call([&](fz_context* context) { return &pdf_load_page(context, pdf, number - 1)->super; }));
    };
    readLayers(pdf);
    try {
        return loadFromTree();
    } catch (const EngineError&) {
        // MuPDF reads the page tree itself, and fails at errors that `PageTree` tolerates.
        pages.straighten();
        return loadFromTree();
    }
}

fz_matrix LoadedPage::toPageSpace() const
{
    fz_matrix upright = fz_identity;
    call([&](fz_context* context) { pdf_page_transform(context, get(), nullptr, &upright); });
    return fz_invert_matrix(upright);
}

} // namespace rudu::inner
