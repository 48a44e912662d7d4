#include <engine/inner/ScratchPage.h>

#include <engine/inner/AppearanceSynthesis.h>
#include <engine/inner/Document.h>

#include <algorithm>

namespace rudu::inner {

namespace {

// Copies an annotation, including inherited entries of form fields, but without references that lead to its page, and
// so to the whole document.
ObjPtr standaloneCopy(pdf_document* pdf, pdf_obj* annot)
{
    ObjPtr copy(call([&](fz_context* context) { return pdf_copy_dict(context, annot); }));
    call([&](fz_context* context) {
        for (const char* const key : {"T", "FT", "Ff", "V", "DA", "Q", "MaxLen", "Opt"}) {
            pdf_obj* const name = pdf_new_name(context, key);
            pdf_obj* value = pdf_dict_get_inheritable(context, copy.get(), name);
            if (!value)
                value = pdf_dict_get(context, pdf_dict_getp(context, pdf_trailer(context, pdf), "Root/AcroForm"), name);
            if (value)
                pdf_dict_put(context, copy.get(), name, value);
            pdf_drop_obj(context, name);
        }
        for (const char* const key : {"P", "Parent", "Popup", "IRT", "AP"})
            pdf_dict_dels(context, copy.get(), key);
        // Drops references to missing objects. They count as null, but cannot be copied.
        for (int i = pdf_dict_len(context, copy.get()) - 1; i >= 0; --i)
            if (pdf_is_null(context, pdf_dict_get_val(context, copy.get(), i)))
                pdf_dict_del(context, copy.get(), pdf_dict_get_key(context, copy.get(), i));
    });
    return copy;
}

// Whether the states of a check box or radio button have names, but no visible appearances, as in some files.
bool hasStatesOnly(const Annot& annot)
{
    const Obj states = annot.obj().find("AP").find("N");
    const auto isDrawn = [&](const QByteArray& state) {
        const Obj form = states.find(state.constData());
        return form.isStream() && form.find("BBox").asRectangle().value_or(Rectangle2D()).hasDimensions();
    };
    return annot.type() == AnnotType::Widget && !states.isStream() && isToggle(annot.field().type())
        && std::ranges::none_of(states.keys(), isDrawn);
}

} // namespace

bool showsValue(const Field& field)
{
    const FieldType type = field.type();
    return type == FieldType::Text || type == FieldType::Choice;
}

bool needsGeneratedAppearance(const Annot& annot)
{
    if (!annot.obj().find("AP").find("N") || hasStatesOnly(annot))
        return true;
    if (annot.type() != AnnotType::Widget)
        return false;
    const Field field = annot.field();
    const Obj form = annot.obj().document()->catalog().find("AcroForm");
    return showsValue(field)
        && (field.has(FieldFlag::Password) || form.find("NeedAppearances").asBool().value_or(false));
}

void generateAppearance(const Page& page, const Annot& annot)
{
    if (annot.type() == AnnotType::Widget && showsValue(annot.field()))
        annot.field().refreshAppearance(); // supports characters of all scripts, unlike MuPDF
    else
        synthesizeAppearance(page, annot);
}

Annot ScratchPage::drawCopy(const Annot& original)
{
    if (!_document) {
        _document = PDFDoc::create();
        _page = _document->createPage({0, 0, 100, 100});
        _document->appendPage(_page);
    }
    const ObjPtr copy = standaloneCopy(Access::pdf(*original.obj().document()), raw(original.obj()));
    const ReadLock lock(*_document);
    const Annot annotCopy(Access::adopt(*_document, call([&](fz_context* context) {
        pdf_obj* const grafted = pdf_graft_object(context, Access::pdf(*_document), copy.get());
        return pdf_add_object_drop(context, Access::pdf(*_document), grafted);
    })));
    if (original.type() == AnnotType::Widget && isToggle(original.field().type()) && original.field().isOn())
        annotCopy.obj().put("AS", Name{"On"}); // MuPDF chooses the appearance by /AS, not by the field's value
    _page.obj().put("Annots", NewArray()).append(annotCopy.obj());
    generateAppearance(_page, annotCopy);
    return annotCopy;
}

} // namespace rudu::inner
