#include <engine/inner/MadeAppearance.h>

#include <engine/inner/Document.h>
#include <engine/inner/FieldText.h>
#include <engine/inner/LoadedPage.h>

#include <algorithm>

namespace rudu::inner {

namespace {

void draw(const Page& page, const Annot& annot)
{
    PDFDoc& document = *page.obj().document();
    const EditLock lock(document);
    // If a document has no changes yet, MuPDF discards the appearances that it generates. So this change comes first.
    annot.obj().put("P", page.obj());
    const LoadedPage loaded(page, true);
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

// ZapfDingbats has a built-in encoding. With the one that MuPDF specifies, some readers show no check mark.
void dropEncodingOfTicks(const Obj& form)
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

bool hasEndlessWaves(const Annot& annot)
{
    constexpr double longestText = 1000; // ratio of width to height
    return annot.type() == AnnotType::Squiggly && !annot.appearance()
        && !std::ranges::all_of(annot.quads(), [](const TextQuad2D& quad) {
               const double width =
                   std::max((quad.point2 - quad.point1).length(), (quad.point4 - quad.point3).length());
               const double height =
                   std::min((quad.point3 - quad.point1).length(), (quad.point4 - quad.point1).length());
               return width == 0 || width < longestText * height;
           });
}

} // namespace

void makeAppearance(const Page& page, const Annot& annot)
{
    const EditLock lock(*page.obj().document());
    // Hides all other annotations of the page. MuPDF would process them for each appearance, and a page may have a
    // thousand fields.
    Obj alone = Access::adopt(*page.obj().document(), makeObject(*page.obj().document(), NewArray()).release());
    alone.append(annot.obj());
    const LentEntry others(page.obj(), "Annots", raw(alone));
    const WithoutEndlessDrawings guard(page, true);
    // If the text needs embedded fonts, MuPDF generates the appearance without text, and `drawOwnText` adds it.
    const QString text = annot.type() == AnnotType::FreeText ? annot.contents() : QString();
    if (!text.isEmpty() && needsOwnFonts(*page.obj().document(), text)) {
        Annot(annot).setContents({});
        draw(page, annot);
        Annot(annot).setContents(text);
        drawOwnText(annot, text);
    } else {
        draw(page, annot);
    }
    for (const char* const kind : {"N", "D"}) {
        const Obj forms = annot.obj().find("AP").find(kind);
        if (forms.isStream())
            dropEncodingOfTicks(forms);
        else
            for (const QByteArray& state : forms.keys())
                dropEncodingOfTicks(forms.find(state.constData()));
    }
}

WithoutEndlessDrawings::WithoutEndlessDrawings(const Page& page, bool isForDocument)
{
    std::vector<Annot> annots = page.annots();
    const auto isLeftOut = [&](const Annot& annot) {
        return annot.type() == AnnotType::Link || (!isForDocument && !annot.appearance());
    };
    if (std::erase_if(annots, isLeftOut) > 0) {
        const ObjHold others = makeObject(*page.obj().document(), NewArray());
        call([&](fz_context* context) {
            for (const Annot& annot : annots)
                pdf_array_push(context, others.get(), raw(annot.obj()));
        });
        _lent.emplace_front(page.obj(), "Annots", others.get());
    }
    for (const Annot& annot : annots) {
        if (hasEndlessWaves(annot))
            _lent.emplace_front(annot.obj(), "QuadPoints", nullptr);
        if (const int flags = fieldFlagsOf(annot); flags & combFlag && !annot.field().has(FieldFlag::Comb))
            _lent.emplace_front(annot.obj(), "Ff", makeObject(*page.obj().document(), flags & ~combFlag).get());
        if (!isForDocument && annot.type() == AnnotType::Widget && annot.field().type() == FieldType::Signature)
            _lent.emplace_front(annot.obj(), "V", makeObject(*page.obj().document(), NewDict()).get());
    }
}

ObjHold resourcesWithTick(const Obj& form)
{
    const Obj resources = form.find("Resources");
    const QByteArray content = form.isStream() ? form.streamData() : QByteArray();
    const QByteArray font = DefaultAppearance::parse(content).font;
    const bool isOfTicks = font.isEmpty() || font == "ZaDb"; // other fonts may be used for a letter such as "X"
    if (!content.contains("Tf") || !isOfTicks || resources.find("Font").find(font.constData()))
        return {};
    pdf_document* const pdf = Access::pdf(*form.document());
    const auto copyOf = [&](const Obj& dictionary) {
        return ObjHold(call([&](fz_context* context) {
            return dictionary.isDict() ? pdf_copy_dict(context, raw(dictionary)) : pdf_new_dict(context, pdf, 1);
        }));
    };
    ObjHold whole = copyOf(resources);
    const ObjHold fonts = copyOf(resources.find("Font"));
    const ObjHold ticks = copyOf({});
    call([&](fz_context* context) {
        pdf_dict_put(context, ticks.get(), PDF_NAME(Type), PDF_NAME(Font));
        pdf_dict_put(context, ticks.get(), PDF_NAME(Subtype), PDF_NAME(Type1));
        pdf_dict_put_name(context, ticks.get(), PDF_NAME(BaseFont), "ZapfDingbats");
        pdf_dict_puts(context, fonts.get(), font.constData(), ticks.get());
        pdf_dict_put(context, whole.get(), PDF_NAME(Font), fonts.get());
    });
    return whole;
}

void mendTick(Obj form)
{
    if (ObjHold resources = resourcesWithTick(form))
        form.put("Resources", Access::adopt(*form.document(), resources.release()));
}

} // namespace rudu::inner
