#include <engine/inner/AppearanceSynthesis.h>

#include <engine/inner/Document.h>
#include <engine/inner/FieldText.h>
#include <engine/inner/LoadedPage.h>

#include <algorithm>

namespace rudu::inner {

namespace {

void synthesize(const Page& page, const Annot& annot)
{
    PDFDoc& document = *page.obj().document();
    const EditLock lock(document);
    // Sets /P first, because MuPDF discards generated appearances if the document has no other changes yet.
    annot.obj().put("P", page.obj());
    const LoadedPage loaded(page, true);
    edit(document, [&](fz_context* context, auto) {
        pdf_obj* const wanted = raw(annot.obj());
        const auto isWanted = [&](pdf_obj* object) {
            const int number = pdf_to_num(context, object);
            return object == wanted || (number > 0 && number == pdf_to_num(context, wanted));
        };
        const auto synthesizeIn = [&](pdf_annot* loadedAnnot, pdf_annot* (*next)(fz_context*, pdf_annot*)) {
            for (; loadedAnnot; loadedAnnot = next(context, loadedAnnot))
                if (isWanted(pdf_annot_obj(context, loadedAnnot))) {
                    pdf_annot_request_resynthesis(context, loadedAnnot);
                    pdf_update_annot(context, loadedAnnot);
                }
        };
        synthesizeIn(pdf_first_annot(context, loaded.get()), pdf_next_annot);
        synthesizeIn(pdf_first_widget(context, loaded.get()), pdf_next_widget);
    });
}

// Removes the /Encoding that MuPDF specifies for ZapfDingbats, because some viewers would show no check mark. The font
// has a built-in encoding.
void dropCheckMarkEncoding(const Obj& form)
{
    const Obj fonts = form.find("Resources").find("Font");
    for (const QByteArray& name : fonts.keys())
        if (Obj font = fonts.find(name.constData()); font.find("BaseFont").asName() == QByteArray("ZapfDingbats"))
            font.erase("Encoding");
}

int fieldFlagsOf(const Annot& annot)
{
    return annot.type() == AnnotType::Widget ? inheritedValue(annot.obj(), "Ff").asInt().value_or(0) : 0;
}

bool hasTooManyWaves(const Annot& annot)
{
    constexpr double maxAspectRatio = 1000;
    return annot.type() == AnnotType::Squiggly && !annot.appearance()
        && !std::ranges::all_of(annot.quads(), [](const TextQuad2D& quad) {
               const double width =
                   std::max((quad.point2 - quad.point1).length(), (quad.point4 - quad.point3).length());
               const double height =
                   std::min((quad.point3 - quad.point1).length(), (quad.point4 - quad.point1).length());
               return width == 0 || width < maxAspectRatio * height;
           });
}

} // namespace

void synthesizeAppearance(const Page& page, const Annot& annot)
{
    const EditLock lock(*page.obj().document());
    // Hides all other annotations of the page. MuPDF would process them for each appearance, and a page may have a
    // thousand fields.
    Obj singleAnnotArray =
        Access::adopt(*page.obj().document(), makeObject(*page.obj().document(), NewArray()).release());
    singleAnnotArray.append(annot.obj());
    const TemporaryEntry others(page.obj(), "Annots", raw(singleAnnotArray));
    const AppearanceSynthesisGuard guard(page, true);
    // If the text needs embedded fonts, MuPDF generates the appearance without text, and `drawEmbeddedText` adds it.
    const QString text = annot.type() == AnnotType::FreeText ? annot.contents() : QString();
    if (!text.isEmpty() && needsEmbeddedFonts(*page.obj().document(), text)) {
        Annot(annot).setContents({});
        synthesize(page, annot);
        Annot(annot).setContents(text);
        drawEmbeddedText(annot, text);
    } else {
        synthesize(page, annot);
    }
    for (const char* const kind : {"N", "D"}) {
        const Obj forms = annot.obj().find("AP").find(kind);
        if (forms.isStream())
            dropCheckMarkEncoding(forms);
        else
            for (const QByteArray& state : forms.keys())
                dropCheckMarkEncoding(forms.find(state.constData()));
    }
}

AppearanceSynthesisGuard::AppearanceSynthesisGuard(const Page& page, bool isForDocument)
{
    std::vector<Annot> annots = page.annots();
    // Links are hidden, because MuPDF looks up their destinations whenever it loads the page. In malicious files, this
    // takes seconds.
    const auto isHidden = [&](const Annot& annot) {
        return annot.type() == AnnotType::Link || (!isForDocument && !annot.appearance());
    };
    if (std::erase_if(annots, isHidden) > 0) {
        const ObjPtr others = makeObject(*page.obj().document(), NewArray());
        call([&](fz_context* context) {
            for (const Annot& annot : annots)
                pdf_array_push(context, others.get(), raw(annot.obj()));
        });
        _temporaryEntries.emplace_front(page.obj(), "Annots", others.get());
    }
    for (const Annot& annot : annots) {
        if (hasTooManyWaves(annot))
            _temporaryEntries.emplace_front(annot.obj(), "QuadPoints", nullptr);
        if (const int flags = fieldFlagsOf(annot); flags & combFlag && !annot.field().has(FieldFlag::Comb))
            _temporaryEntries.emplace_front(
                annot.obj(), "Ff", makeObject(*page.obj().document(), flags & ~combFlag).get());
        if (!isForDocument && annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature)
            _temporaryEntries.emplace_front(annot.obj(), "V", makeObject(*page.obj().document(), NewDict()).get());
    }
}

ObjPtr resourcesWithCheckMarkFont(const Obj& form)
{
    const Obj resources = form.find("Resources");
    const QByteArray content = form.isStream() ? form.streamData() : QByteArray();
    const QByteArray font = DefaultAppearance::parse(content).font;
    const bool isCheckMarkFont = font.isEmpty() || font == "ZaDb"; // other fonts may be used for a letter such as "X"
    if (!content.contains("Tf") || !isCheckMarkFont || resources.find("Font").find(font.constData()))
        return {};
    pdf_document* const pdf = Access::pdf(*form.document());
    const auto copyOf = [&](const Obj& dictionary) {
        return ObjPtr(call([&](fz_context* context) {
            return dictionary.isDict() ? pdf_copy_dict(context, raw(dictionary)) : pdf_new_dict(context, pdf, 1);
        }));
    };
    ObjPtr completed = copyOf(resources);
    const ObjPtr fonts = copyOf(resources.find("Font"));
    const ObjPtr checkMarkFont = copyOf({});
    call([&](fz_context* context) {
        pdf_dict_put(context, checkMarkFont.get(), PDF_NAME(Type), PDF_NAME(Font));
        pdf_dict_put(context, checkMarkFont.get(), PDF_NAME(Subtype), PDF_NAME(Type1));
        pdf_dict_put_name(context, checkMarkFont.get(), PDF_NAME(BaseFont), "ZapfDingbats");
        pdf_dict_puts(context, fonts.get(), font.constData(), checkMarkFont.get());
        pdf_dict_put(context, completed.get(), PDF_NAME(Font), fonts.get());
    });
    return completed;
}

void addCheckMarkFont(Obj form)
{
    if (ObjPtr resources = resourcesWithCheckMarkFont(form))
        form.put("Resources", Access::adopt(*form.document(), resources.release()));
}

} // namespace rudu::inner
