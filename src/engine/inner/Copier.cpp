#include <engine/inner/Copier.h>

namespace rudu::inner {

namespace {

bool isNamed(fz_context* context, pdf_obj* dictionary, pdf_obj* key, pdf_obj* name)
{
    return pdf_name_eq(context, pdf_dict_get(context, dictionary, key), name) != 0;
}

ObjPtr keep(pdf_obj* object)
{
    return ObjPtr(pdf_keep_obj(context(), object));
}

} // namespace

Copier::Copier(const PDFDoc& source, PDFDoc& target)
    : _source(source), _target(target), _isSameDocument(&source == &target)
{
}

void Copier::replacePage(const Page& original, const Page& copy)
{
    _pages.try_emplace(numberOf(raw(original)), keep(raw(copy)));
}

void Copier::selectPageCopy(const Page& original, const Page& copy)
{
    _pages[numberOf(raw(original))] = keep(raw(copy));
}

Obj Copier::find(const Obj& original, const Copies& copies) const
{
    const auto found = copies.find(original.number());
    return found == copies.end() ? Obj() : Access::share(_target, found->second.get());
}

void Copier::beginNextOwner()
{
    _owned.clear();
    _placeholderFields.clear();
}

Obj Copier::ownedCopy(const Obj& original) const
{
    return _placeholderFields.contains(original.number()) ? Obj() : find(original, _owned);
}

Obj Copier::beginOwnedCopy(const Obj& original)
{
    const int number = original.number();
    if (!_placeholderFields.erase(number))
        _owned[number] = keep(raw(_target.createObject(NewDict())));
    return find(original, _owned);
}

Obj Copier::copy(const Obj& original, Copies& copies)
{
    ObjPtr result = copyValue(raw(original), copies);
    if (const int number = original.number(); _placeholderFields.erase(number))
        _pending.push_back({number, result.get(), &copies});
    while (!_pending.empty()) {
        const Task task = _pending.back();
        _pending.pop_back();
        copyContent(task.original, task.copy, *task.copies);
    }
    // Fixes the filters last, because they may be in an object that is copied after the stream.
    for (pdf_obj* const stream : std::exchange(_newStreams, {}))
        fixFilters(Access::pdf(_target), stream);
    return Access::adopt(_target, result.release());
}

ObjPtr Copier::copyValue(pdf_obj* original, Copies& copies, int depth)
{
    constexpr int maxDepth = 200;
    if (depth > maxDepth)
        return nullptr;
    enum class Kind { Reference, Array, Dictionary, Other };
    const Kind kind = call([&](fz_context* context) {
        return pdf_is_indirect(context, original) ? Kind::Reference
            : pdf_is_array(context, original)     ? Kind::Array
            : pdf_is_dict(context, original)      ? Kind::Dictionary
                                                  : Kind::Other;
    });
    if (kind == Kind::Reference)
        return copyReference(original, copies);
    if (kind == Kind::Other)
        return keep(original);

    pdf_document* const pdf = Access::pdf(_target);
    const bool isArray = kind == Kind::Array;
    ObjPtr result(call(
        [&](fz_context* context) { return isArray ? pdf_new_array(context, pdf, 8) : pdf_new_dict(context, pdf, 8); }));
    const int count = call([&](fz_context* context) {
        return isArray ? pdf_array_len(context, original) : pdf_dict_len(context, original);
    });
    for (int i = 0; i < count; ++i) {
        pdf_obj* const entry = call([&](fz_context* context) {
            return isArray ? pdf_array_get(context, original, i) : pdf_dict_get_val(context, original, i);
        });
        const ObjPtr copied = copyValue(entry, copies, depth + 1);
        call([&](fz_context* context) {
            if (isArray)
                pdf_array_push(context, result.get(), copied.get());
            else
                pdf_dict_put(context, result.get(), pdf_dict_get_key(context, original, i), copied.get());
        });
    }
    return result;
}

ObjPtr Copier::copyReference(pdf_obj* original, Copies& copies)
{
    const int number = numberOf(original);
    if (const auto page = _pages.find(number); page != _pages.end())
        return keep(page->second.get());
    if (_excluded.contains(number))
        return nullptr;
    const bool isDangling = call([&](fz_context* context) {
        pdf_obj* const object = pdf_resolve_indirect(context, original);
        return !object || pdf_is_null(context, object);
    });
    if (isDangling) // keeps the reference if other software may be able to read the object
        return _isSameDocument && Access::state(_source).unreadable.contains(number) ? keep(original) : nullptr;
    // Does not follow references to other pages, because the copy would then include the whole document.
    const bool isPageStructure = call([&](fz_context* context) {
        return isNamed(context, original, PDF_NAME(Type), PDF_NAME(Page))
            || isNamed(context, original, PDF_NAME(Type), PDF_NAME(Pages))
            || isNamed(context, original, PDF_NAME(Type), PDF_NAME(Catalog));
    });
    if (isPageStructure)
        return _isSameDocument ? keep(original) : nullptr;

    Copies& targetCopies = isShareable(original) ? _shared : copies;
    if (&targetCopies == &_shared && _isSameDocument)
        return keep(original);
    if (const auto known = targetCopies.find(number); known != targetCopies.end())
        return keep(known->second.get());
    if (&targetCopies == &_owned && isField(original)) {
        _placeholderFields.insert(number);
        return keep(targetCopies.emplace(number, keep(raw(_target.createObject(NewDict())))).first->second.get());
    }
    pdf_document* const pdf = Access::pdf(_target);
    ObjPtr copy(
        call([&](fz_context* context) { return pdf_new_indirect(context, pdf, pdf_create_object(context, pdf), 0); }));
    _pending.push_back({number, copy.get(), &targetCopies});
    return keep(targetCopies.emplace(number, std::move(copy)).first->second.get());
}

void Copier::copyContent(int original, pdf_obj* copy, Copies& copies)
{
    pdf_document* const from = Access::pdf(_source);
    pdf_document* const to = Access::pdf(_target);
    const ObjPtr content(call([&](fz_context* context) { return pdf_load_object(context, from, original); }));
    const ObjPtr copied = copyValue(content.get(), copies);
    const int number = numberOf(copy);
    edit(_target, [&](fz_context* context, auto) { pdf_update_object(context, to, number, copied.get()); });
    if (!call([&](fz_context* context) { return pdf_obj_num_is_stream(context, from, original) != 0; }))
        return;
    const BufferPtr data(
        call([&](fz_context* context) { return pdf_load_raw_stream_number(context, from, original); }));
    call([&](fz_context* context) { pdf_update_stream(context, to, copy, data.get(), 1); });
    _newStreams.push_back(copy);
}

// Whether all owners can share a copy of the object. Fonts, images, color profiles, attachments and layers are never
// edited in place.
bool Copier::isShareable(pdf_obj* object) const
{
    return call([&](fz_context* context) {
        if (pdf_is_stream(context, object))
            return !isNamed(context, object, PDF_NAME(Subtype), PDF_NAME(Form));
        return isNamed(context, object, PDF_NAME(Type), PDF_NAME(Font))
            || isNamed(context, object, PDF_NAME(Type), PDF_NAME(OCG));
    });
}

bool Copier::isField(pdf_obj* object) const
{
    return call([&](fz_context* context) {
        return isNamed(context, object, PDF_NAME(Subtype), PDF_NAME(Widget))
            || pdf_dict_get(context, object, PDF_NAME(FT))
            || (pdf_dict_get(context, object, PDF_NAME(T)) && pdf_dict_get(context, object, PDF_NAME(Kids)));
    });
}

} // namespace rudu::inner

rudu::Obj rudu::PDFDoc::copyObject(const Obj& original)
{
    if (!original.document())
        return {};
    PDFDoc& source = *original.document();
    const std::scoped_lock lock(mutex(), source.mutex());
    return inner::Copier(source, *this).copyOwned(original);
}
