#include <engine/inner/WithoutRemoved.h>

#include <ranges>

namespace rudu::inner {

namespace {

// Adds the fields of which no widget is left.
void addFields(fz_context* context, pdf_obj* widget, std::unordered_set<int>& removed)
{
    pdf_obj* const field = pdf_dict_get(context, widget, PDF_NAME(Parent));
    pdf_obj* const widgets = pdf_dict_get(context, field, PDF_NAME(Kids));
    const int count = pdf_array_len(context, widgets);
    for (int i = 0; i < count; ++i)
        if (!removed.contains(pdf_to_num(context, pdf_array_get(context, widgets, i))))
            return;
    if (count > 0 && removed.insert(pdf_to_num(context, field)).second)
        addFields(context, field, removed);
}

} // namespace

WithoutRemoved::WithoutRemoved(const PDFDoc& document) : _pdf(Access::pdf(document))
{
    const State& state = Access::state(document);
    if (state.removed.empty())
        return;
    std::unordered_set<int> removed = state.removed;
    const auto objectOf = [&](int number) {
        return call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, _pdf, number)->obj; });
    };
    const auto forEachAnnotation = [](pdf_obj* page, auto work) {
        call([&](fz_context* context) {
            pdf_obj* const annotations = pdf_dict_get(context, page, PDF_NAME(Annots));
            for (int i = 0; i < pdf_array_len(context, annotations); ++i)
                work(context, pdf_array_get(context, annotations, i));
        });
    };
    for (const int number : state.removed)
        forEachAnnotation(objectOf(number),
            [&](fz_context* context, pdf_obj* annotation) { removed.insert(pdf_to_num(context, annotation)); });
    // Some files have one annotation on several pages, or fields below the widget of another one.
    for (const ObjHold& page : *state.pages) {
        removed.erase(numberOf(page.get()));
        forEachAnnotation(page.get(), [&](fz_context* context, pdf_obj* annotation) {
            for (int depth = 0; annotation && depth < deepestObject; ++depth) {
                removed.erase(pdf_to_num(context, annotation));
                pdf_obj* const kind = pdf_dict_get(context, annotation, PDF_NAME(Subtype));
                annotation = pdf_name_eq(context, kind, PDF_NAME(Popup))
                    ? nullptr
                    : pdf_dict_get(context, annotation, PDF_NAME(Parent));
            }
        });
    }
    removed.erase(0);
    for (const int number : std::vector(removed.begin(), removed.end()))
        call([&](fz_context* context) {
            pdf_obj* const object = pdf_get_xref_entry_no_null(context, _pdf, number)->obj;
            if (pdf_name_eq(context, pdf_dict_get(context, object, PDF_NAME(Subtype)), PDF_NAME(Widget)))
                addFields(context, object, removed);
        });
    for (const int number : removed)
        _hidden[number] = call([&](fz_context* context) {
            pdf_xref_ensure_incremental_object(context, _pdf, number); // a working copy has to say so, too
            pdf_xref_entry* const entry = pdf_get_xref_entry_no_null(context, _pdf, number);
            return Hidden{std::exchange(entry->type, 'f'), std::exchange(entry->obj, nullptr)};
        });
}

WithoutRemoved::~WithoutRemoved()
{
    for (const auto& [number, hidden] : _hidden) {
        pdf_xref_entry* const entry = pdf_get_xref_entry_no_null(context(), _pdf, number);
        entry->type = hidden.type;
        entry->obj = hidden.object;
    }
    for (const Reference& one : _references | std::views::reverse)
        call([&](fz_context* context) {
            if (one.key)
                pdf_dict_put(context, one.holder.get(), one.key.get(), one.reference.get());
            else if (one.isTakenOut)
                pdf_array_insert(context, one.holder.get(), one.reference.get(), one.index);
            else
                pdf_array_put(context, one.holder.get(), one.index, one.reference.get());
        });
}

void WithoutRemoved::keepReferences()
{
    const int count = call([&](fz_context* context) { return pdf_xref_len(context, _pdf); });
    for (int number = 1; number < count; ++number)
        keepReferencesIn(
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, _pdf, number)->obj; }));
}

void WithoutRemoved::keepReferencesIn(pdf_obj* object, int depth)
{
    fz_context* const mupdf = context(); // none of these calls fails on a document that was read whole
    const bool isArray = pdf_is_array(mupdf, object);
    const int size = isArray ? pdf_array_len(mupdf, object) : pdf_dict_len(mupdf, object);
    bool isPlainList = isArray;
    for (int i = 0; i < size && isPlainList; ++i)
        isPlainList = pdf_is_indirect(mupdf, pdf_array_get(mupdf, object, i));
    for (int i = size; i-- > 0 && depth < deepestObject;) {
        pdf_obj* const entry = isArray ? pdf_array_get(mupdf, object, i) : pdf_dict_get_val(mupdf, object, i);
        if (!pdf_is_indirect(mupdf, entry))
            keepReferencesIn(entry, depth + 1);
        else if (!pdf_resolve_indirect(mupdf, entry)) {
            _references.push_back({ObjHold(pdf_keep_obj(mupdf, object)),
                ObjHold(isArray ? nullptr : pdf_keep_obj(mupdf, pdf_dict_get_key(mupdf, object, i))), i,
                ObjHold(pdf_keep_obj(mupdf, entry)), isPlainList});
            if (isPlainList)
                call([&](fz_context* context) { pdf_array_delete(context, object, i); });
        }
    }
}

} // namespace rudu::inner
