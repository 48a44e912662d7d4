#include <engine/inner/FontSubset.h>

#include <engine/inner/TextLetters.h>
#include <harfbuzz/hb-subset.h>
#include <QCryptographicHash>
#include <QStringEncoder>

namespace rudu::inner {

namespace {

using SubsetInputHold = std::unique_ptr<hb_subset_input_t, Destroy<hb_subset_input_destroy>>;

struct FontFile {
    QByteArray content;
    bool isPostScript = false; // its outlines alone, or else a whole TrueType file
};

BlobHold postScriptOutlines(hb_face_t* face)
{
    return BlobHold(hb_face_reference_table(face, HB_TAG('C', 'F', 'F', ' ')));
}

FontFile cutOut(fz_font* font, const Glyphs& glyphs)
{
    const FaceHold whole = openFace(font);
    const SubsetInputHold wanted(hb_subset_input_create_or_fail());
    for (const auto& [glyph, text] : glyphs)
        hb_set_add(hb_subset_input_glyph_set(wanted.get()), hb_codepoint_t(glyph));
    // The rules by which letters replace each other would bring all those along that could.
    for (const hb_tag_t table : {HB_TAG('G', 'S', 'U', 'B'), HB_TAG('G', 'P', 'O', 'S'), HB_TAG('G', 'D', 'E', 'F')})
        hb_set_add(hb_subset_input_set(wanted.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), table);

    // PostScript outlines are found by the numbers that they had, wherever they stand. Places kept free for all that
    // is left out would take 50 kB.
    FontFile result;
    result.isPostScript = hb_blob_get_length(postScriptOutlines(whole.get()).get()) > 0;
    hb_subset_input_set_flags(
        wanted.get(), HB_SUBSET_FLAGS_NO_HINTING | (result.isPostScript ? 0u : HB_SUBSET_FLAGS_RETAIN_GIDS));
    const FaceHold subset(hb_subset_or_fail(whole.get(), wanted.get()));
    if (!subset)
        throw EngineError(EngineError::Code::Generic, QStringLiteral("subset"),
            QStringLiteral("The letters of '%1' cannot be embedded.").arg(QLatin1String(font->name)));
    const BlobHold content =
        result.isPostScript ? postScriptOutlines(subset.get()) : BlobHold(hb_face_reference_blob(subset.get()));
    result.content = {hb_blob_get_data(content.get(), nullptr), hb_blob_get_length(content.get())};
    return result;
}

// By which readers search and copy the text.
QByteArray charactersOf(const Glyphs& glyphs)
{
    QByteArray map = "/CIDInit /ProcSet findresource begin 12 dict begin begincmap\n"
                     "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
                     "/CMapName /Adobe-Identity-UCS def /CMapType 2 def\n"
                     "1 begincodespacerange <0000> <FFFF> endcodespacerange\n";
    constexpr QChar wordJoiner(0x2060); // invisible: for parts of letters, which would else be "�"
    QStringEncoder encode(QStringConverter::Utf16BE);
    for (const auto& [glyph, text] : glyphs) {
        const QByteArray code = encode(text.isEmpty() ? QString(wordJoiner) : text);
        map += "1 beginbfchar <" + QByteArray::number(glyph, 16).rightJustified(4, '0') + "> <" + code.toHex()
            + "> endbfchar\n";
    }
    return map + "endcmap CMapName currentdict /CMap defineresource pop end end\n";
}

// Six letters of its own tell a subset from the others of its font.
QByteArray nameOfSubset(const fz_font* font, const QByteArray& characters)
{
    QByteArray name = QCryptographicHash::hash(characters, QCryptographicHash::Md5).left(6);
    for (char& letter : name)
        letter = char('A' + uchar(letter) % 26);
    return name + '+' + QByteArray(font->name).replace(' ', QByteArray());
}

Obj addDescriptor(PDFDoc& document, fz_font* font, const QByteArray& name, const FontFile& file)
{
    constexpr int hasOtherThanLatinLetters = 1 << 2;
    const fz_rect box = fz_font_bbox(context(), font);
    const double ascent = fz_font_ascender(context(), font) * 1000.0;
    Obj descriptor = document.createObject(NewDict());
    descriptor.put("Type", Name{"FontDescriptor"});
    descriptor.put("FontName", Name{name});
    descriptor.put("Flags", hasOtherThanLatinLetters);
    descriptor.put("FontBBox", Rectangle2D(box.x0 * 1000, box.y0 * 1000, box.x1 * 1000, box.y1 * 1000));
    descriptor.put("ItalicAngle", 0);
    descriptor.put("Ascent", ascent);
    descriptor.put("Descent", fz_font_descender(context(), font) * 1000.0);
    descriptor.put("CapHeight", ascent);
    descriptor.put("StemV", 80);
    Obj stream = descriptor.put(file.isPostScript ? "FontFile3" : "FontFile2", document.createStream(file.content));
    if (file.isPostScript)
        stream.put("Subtype", Name{"CIDFontType0C"});
    else
        stream.put("Length1", int(file.content.size()));
    return descriptor;
}

void putWidths(Obj letters, fz_font* font, const Glyphs& glyphs)
{
    Obj widths = letters.put("W", NewArray());
    for (const auto& [glyph, text] : glyphs) {
        const float width = call([&](fz_context* context) { return fz_advance_glyph(context, font, glyph, 0); });
        widths.append(glyph);
        widths.append(std::vector<double>{width * 1000.0});
    }
}

} // namespace

Obj embedSubset(PDFDoc& document, fz_font* font, const Glyphs& glyphs)
{
    const FontFile file = cutOut(font, glyphs);
    const QByteArray characters = charactersOf(glyphs);
    const QByteArray name = nameOfSubset(font, characters);

    Obj letters = document.createObject(NewDict());
    letters.put("Type", Name{"Font"});
    letters.put("Subtype", Name{file.isPostScript ? "CIDFontType0" : "CIDFontType2"});
    letters.put("BaseFont", Name{name});
    Obj numbering = letters.put("CIDSystemInfo", NewDict());
    numbering.put("Registry", QByteArray("Adobe"));
    numbering.put("Ordering", QByteArray("Identity"));
    numbering.put("Supplement", 0);
    letters.put("FontDescriptor", addDescriptor(document, font, name, file));
    if (!file.isPostScript)
        letters.put("CIDToGIDMap", Name{"Identity"});
    putWidths(letters, font, glyphs);

    Obj result = document.createObject(NewDict());
    result.put("Type", Name{"Font"});
    result.put("Subtype", Name{"Type0"});
    result.put("BaseFont", Name{name});
    result.put("Encoding", Name{"Identity-H"});
    result.put("DescendantFonts", NewArray()).append(letters);
    result.put("ToUnicode", document.createStream(characters));
    return result;
}

} // namespace rudu::inner
