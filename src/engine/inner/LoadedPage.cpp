#include <engine/inner/LoadedPage.h>

#include <engine/inner/AppearanceSynthesis.h>
#include <engine/inner/PageTree.h>

#include <algorithm>

namespace rudu::inner {

namespace {

// Temporarily changes entries that MuPDF does not support. It cannot load a page if the /Parent entries of a field form
// a cycle, or if the state (/AS) of a check box is not a name. It ignores a state that is an indirect object, and does
// not draw fields without any name (/T).
std::forward_list<TemporaryEntry> hideUnsupportedEntries(const Page& page)
{
    std::forward_list<TemporaryEntry> entries;
    for (const Annot& annot : page.annots()) {
        const Obj node = annot.obj();
        if (const Obj state = node.find("AS"); state && (!state.asName() || state.number() > 0))
            entries.emplace_front(
                node, "AS", state.asName() ? makeObject(*node.document(), Name{*state.asName()}).get() : nullptr);
        std::vector<Obj> ancestors = {node};
        while (const Obj parent = ancestors.back().find("Parent")) {
            if (ancestors.size() == maxObjectDepth || std::ranges::find(ancestors, parent) != ancestors.end()) {
                entries.emplace_front(ancestors.back(), "Parent", nullptr);
                break;
            }
            ancestors.push_back(parent);
        }
        // Adds an empty name to the topmost ancestor, not to the field itself, because MuPDF does not look for the
        // value of a field above the dictionary with the name.
        if (annot.type() == AnnotType::Widget && !inheritedValue(node, "T") && ancestors.back().isDict())
            entries.emplace_front(ancestors.back(), "T", makeObject(*node.document(), QString()).get());
    }
    return entries;
}

} // namespace

LoadedPage::LoadedPage(const Page& page, bool isForDocument)
    : _temporaryEntries(hideUnsupportedEntries(page)), _page(load(page, isForDocument))
{
}

LoadedPage::PagePtr LoadedPage::load(const Page& page, bool isForDocument)
{
    const AppearanceSynthesisGuard guard(page, isForDocument);
    PageTree pages(*page.obj().document());
    pdf_document* const pdf = Access::pdf(*page.obj().document());
    const auto loadFromTree = [&] {
        const int number = pages.numberOf(page);
        if (number == 0)
            throw InvalidOperationError(QStringLiteral("The page was not inserted into the document yet."));
        return PagePtr(call([&](fz_context* context) { return &pdf_load_page(context, pdf, number - 1)->super; }));
    };
    readLayers(pdf);
    try {
        return loadFromTree();
    } catch (const EngineError&) {
        // MuPDF reads the page tree itself, and fails at errors that `PageTree` tolerates.
        pages.normalize();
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
