#include <engine/inner/WithoutRemoved.h>

#include <ranges>

namespace rudu::inner {

namespace {

pdf_obj* objectOf(pdf_document* pdf, int number)
{
    return call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, pdf, number)->obj; });
}

// Calls `work` for each annotation of the page. Skips /Annots arrays in `seenLists`, because thousands of pages may
// share one.
template <class F> void forEachAnnotation(pdf_obj* page, std::unordered_set<int>& seenLists, F work)
{
    call([&](fz_context* context) {
        pdf_obj* const annotations = pdf_dict_get(context, page, PDF_NAME(Annots));
        if (const int list = pdf_to_num(context, annotations); list > 0 && !seenLists.insert(list).second)
            return;
        for (int i = 0; i < pdf_array_len(context, annotations); ++i)
            work(context, pdf_array_get(context, annotations, i));
    });
}

// Returns the removed pages and annotations, including all annotations on removed pages.
std::unordered_set<int> findRemoved(const State& state)
{
    std::unordered_set<int> removed = state.removed;
    std::unordered_set<int> removedLists;
    for (const int number : state.removed)
        forEachAnnotation(objectOf(state.pdf, number), removedLists, [&](fz_context* context, pdf_obj* annotation) {
            if (isAnnotation(context, annotation))
                removed.insert(pdf_to_num(context, annotation));
        });
    // Excludes annotations that are also on a remaining page, and widgets that are the parent of a remaining field.
    // Parents are only looked up if a widget was removed, because a notebook may have 200,000 strokes.
    const bool hasFields = std::ranges::any_of(removed, [&](int number) {
        return call([&](fz_context* context) {
            pdf_obj* const kind = pdf_dict_get(context, objectOf(state.pdf, number), PDF_NAME(Subtype));
            return pdf_name_eq(context, kind, PDF_NAME(Widget)) != 0;
        });
    });
    std::unordered_set<int> lists;
    for (const ObjPtr& page : *state.pages) {
        removed.erase(numberOf(page.get()));
        forEachAnnotation(page.get(), lists, [&](fz_context* context, pdf_obj* annotation) {
            for (int depth = 0; annotation && depth < maxObjectDepth; ++depth) {
                removed.erase(pdf_to_num(context, annotation));
                if (!hasFields)
                    return;
                pdf_obj* const kind = pdf_dict_get(context, annotation, PDF_NAME(Subtype));
                annotation = pdf_name_eq(context, kind, PDF_NAME(Popup))
                    ? nullptr
                    : pdf_dict_get(context, annotation, PDF_NAME(Parent));
            }
        });
    }
    removed.erase(0);
    return removed;
}

void addParentFields(
    fz_context* context, pdf_obj* widget, std::unordered_set<int>& removed, std::unordered_map<int, std::size_t>& known)
{
    pdf_obj* field = widget;
    int count = 0;
    do {
        field = pdf_dict_get(context, field, PDF_NAME(Parent));
        if (std::exchange(known[pdf_to_num(context, field)], removed.size()) == removed.size())
            return; // checked for another widget, and nothing was removed since
        pdf_obj* const widgets = pdf_dict_get(context, field, PDF_NAME(Kids));
        count = pdf_array_len(context, widgets);
        for (int i = 0; i < count; ++i)
            if (!removed.contains(pdf_to_num(context, pdf_array_get(context, widgets, i))))
                return;
    } while (count > 0 && removed.insert(pdf_to_num(context, field)).second);
}

// Adds the fields whose widgets were all removed.
void addFieldsWithoutWidgets(pdf_document* pdf, std::unordered_set<int>& removed)
{
    std::unordered_map<int, std::size_t> known; // size of `removed` when a field was last checked
    for (const int number : std::vector(removed.begin(), removed.end()))
        call([&](fz_context* context) {
            pdf_obj* const object = pdf_get_xref_entry_no_null(context, pdf, number)->obj;
            if (pdf_name_eq(context, pdf_dict_get(context, object, PDF_NAME(Subtype)), PDF_NAME(Widget)))
                addParentFields(context, object, removed, known);
        });
}

// Finds structure elements that only describe removed pages. They may contain text from these pages, such as headings
// and descriptions of images.
class StructureWalk {
public:
    explicit StructureWalk(const std::unordered_set<int>& removed) : _removed(removed) { }

    struct Content {
        bool hasRemaining = false, hasRemoved = false; // both false: no content
    };
    Content visit(fz_context* context, pdf_obj* element, int depth = 0)
    {
        if (depth > maxObjectDepth)
            return {.hasRemaining = true};
        const int number = pdf_to_num(context, element);
        if (number > 0 && !_seen.insert(number).second)
            return {};
        Content all;
        const auto add = [&](pdf_obj* page) {
            (_removed.contains(pdf_to_num(context, page)) ? all.hasRemoved : all.hasRemaining) = true;
        };
        pdf_obj* const page = pdf_dict_gets(context, element, "Pg");
        pdf_obj* const kids = pdf_dict_get(context, element, PDF_NAME(K));
        const bool isList = pdf_is_array(context, kids);
        const int count = isList ? pdf_array_len(context, kids) : kids != nullptr;
        for (int i = 0; i < count; ++i) {
            pdf_obj* const kid = isList ? pdf_array_get(context, kids, i) : kids;
            if (pdf_dict_get(context, kid, PDF_NAME(S))) {
                const Content below = visit(context, kid, depth + 1);
                all.hasRemaining |= below.hasRemaining;
                all.hasRemoved |= below.hasRemoved;
            } else {
                pdf_obj* const own = pdf_dict_gets(context, kid, "Pg");
                add(own ? own : page);
            }
        }
        if (count == 0 && page)
            add(page);
        if (number > 0 && all.hasRemoved && !all.hasRemaining)
            found.insert(number);
        return all;
    }

    std::unordered_set<int> found;

private:
    const std::unordered_set<int>& _removed;
    std::unordered_set<int> _seen;
};

} // namespace

WithoutRemoved::WithoutRemoved(const PDFDoc& document) : _pdf(Access::pdf(document))
{
    State& state = Access::state(document);
    if (state.removed.empty())
        return;
    std::unordered_set<int> removed = findRemoved(state);
    addFieldsWithoutWidgets(_pdf, removed);
    if (!state.removedStructure) {
        StructureWalk walk(removed);
        const Obj root = document.catalog().find("StructTreeRoot");
        call([&](fz_context* context) { walk.visit(context, raw(root)); });
        state.removedStructure = std::move(walk.found);
    }
    removed.insert(state.removedStructure->begin(), state.removedStructure->end());
    for (const int number : removed)
        _hidden[number] = call([&](fz_context* context) {
            pdf_xref_ensure_incremental_object(context, _pdf, number); // records a change for the working copy
            pdf_xref_entry* const entry = pdf_get_xref_entry_no_null(context, _pdf, number);
            const unsigned short generation = entry->type == 'o' ? 0 : entry->gen; // for type 'o', `gen` is an index
            return Hidden{std::exchange(entry->type, 'f'), std::exchange(entry->gen, generation),
                std::exchange(entry->obj, nullptr), std::exchange(entry->stm_buf, nullptr),
                std::exchange(entry->stm_ofs, 0)};
        });
}

WithoutRemoved::~WithoutRemoved()
{
    for (const auto& [number, hidden] : _hidden) {
        pdf_xref_entry* const entry = pdf_get_xref_entry_no_null(context(), _pdf, number);
        entry->type = hidden.type;
        entry->gen = hidden.generation;
        entry->obj = hidden.object;
        entry->stm_buf = hidden.stream;
        entry->stm_ofs = hidden.streamOffset;
    }
    for (const Reference& one : _references | std::views::reverse)
        call([&](fz_context* context) {
            if (one.key)
                pdf_dict_put(context, one.container.get(), one.key.get(), one.reference.get());
            else if (one.isRemovedFromArray)
                pdf_array_insert(context, one.container.get(), one.reference.get(), one.index);
            else
                pdf_array_put(context, one.container.get(), one.index, one.reference.get());
        });
}

void WithoutRemoved::dropReferences()
{
    const int count = call([&](fz_context* context) { return pdf_xref_len(context, _pdf); });
    for (int number = 1; number < count; ++number)
        dropReferencesIn(
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, _pdf, number)->obj; }));
}

void WithoutRemoved::dropReferencesIn(pdf_obj* object, int depth)
{
    // Calls with `mupdf` do not throw, because all objects were read before. So they do not need `call`.
    fz_context* const mupdf = context();
    const auto isLost = [&](pdf_obj* entry) {
        return pdf_is_indirect(mupdf, entry) && !pdf_resolve_indirect(mupdf, entry);
    };
    const auto removeFromArray = [&](pdf_obj* list, int index) {
        pdf_obj* const entry = pdf_array_get(mupdf, list, index);
        _references.push_back(
            {ObjPtr(pdf_keep_obj(mupdf, list)), nullptr, index, ObjPtr(pdf_keep_obj(mupdf, entry)), true});
        call([&](fz_context* context) { pdf_array_delete(context, list, index); });
    };
    // A structure element may describe several pages. Removes its marked-content IDs for missing pages, because viewers
    // would look for these IDs on other pages.
    pdf_obj* const kids = pdf_dict_get(mupdf, object, PDF_NAME(K));
    for (int i = pdf_array_len(mupdf, kids); i-- > 0;) {
        pdf_obj* const kid = pdf_array_get(mupdf, kids, i);
        if (!pdf_is_indirect(mupdf, kid) && isLost(pdf_dict_gets(mupdf, pdf_is_int(mupdf, kid) ? object : kid, "Pg")))
            removeFromArray(kids, i);
    }

    const bool isArray = pdf_is_array(mupdf, object);
    const int size = isArray ? pdf_array_len(mupdf, object) : pdf_dict_len(mupdf, object);
    bool hasOnlyReferences = isArray;
    for (int i = 0; i < size && hasOnlyReferences; ++i)
        hasOnlyReferences = pdf_is_indirect(mupdf, pdf_array_get(mupdf, object, i));
    for (int i = size; i-- > 0 && depth < maxObjectDepth;) {
        pdf_obj* const entry = isArray ? pdf_array_get(mupdf, object, i) : pdf_dict_get_val(mupdf, object, i);
        if (!pdf_is_indirect(mupdf, entry))
            dropReferencesIn(entry, depth + 1);
        else if (isLost(entry) && hasOnlyReferences)
            removeFromArray(object, i);
        else if (isLost(entry)) {
            _references.push_back({ObjPtr(pdf_keep_obj(mupdf, object)),
                ObjPtr(isArray ? nullptr : pdf_keep_obj(mupdf, pdf_dict_get_key(mupdf, object, i))), i,
                ObjPtr(pdf_keep_obj(mupdf, entry)), false});
            call([&](fz_context* context) {
                isArray ? pdf_array_put(context, object, i, PDF_NULL) : pdf_dict_put_val_null(context, object, i);
            });
        }
    }
}

} // namespace rudu::inner
