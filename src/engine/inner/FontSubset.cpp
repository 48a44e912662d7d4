#include <engine/inner/FontSubset.h>

#include <cmath>
#include <engine/inner/TextShaping.h>
#include <harfbuzz/hb-subset.h>
#include <QCryptographicHash>
#include <QDataStream>
#include <QStringEncoder>

namespace rudu::inner {

namespace {

using SubsetInputPtr = std::unique_ptr<hb_subset_input_t, Destroy<hb_subset_input_destroy>>;

struct FontFile {
    QByteArray content;
    bool isPostScript = false; // `content` is only the CFF table, not a complete TrueType file
    int count = 0; // number of glyphs, including empty ones
};

BlobPtr postScriptOutlines(hb_face_t* face)
{
    return BlobPtr(hb_face_reference_table(face, HB_TAG('C', 'F', 'F', ' ')));
}

FontFile createSubset(fz_font* font, const Glyphs& glyphs)
{
    const FacePtr whole = openFace(font);
    const SubsetInputPtr wanted(hb_subset_input_create_or_fail());
    for (const auto& [number, glyph] : glyphs)
        hb_set_add(hb_subset_input_glyph_set(wanted.get()), hb_codepoint_t(number));
    // Drops the OpenType layout tables. Otherwise, HarfBuzz would add all glyphs that may replace the wanted ones.
    for (const hb_tag_t table : {HB_TAG('G', 'S', 'U', 'B'), HB_TAG('G', 'P', 'O', 'S'), HB_TAG('G', 'D', 'E', 'F')})
        hb_set_add(hb_subset_input_set(wanted.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), table);

    // Retains the glyph indices of TrueType fonts only. Glyphs in a CFF table are found by their original codes (CIDs),
    // and retaining their indices would add 50 kB of empty glyphs.
    FontFile result;
    result.isPostScript = hb_blob_get_length(postScriptOutlines(whole.get()).get()) > 0;
    hb_subset_input_set_flags(
        wanted.get(), HB_SUBSET_FLAGS_NO_HINTING | (result.isPostScript ? 0u : HB_SUBSET_FLAGS_RETAIN_GIDS));
    const FacePtr subset(hb_subset_or_fail(whole.get(), wanted.get()));
    if (!subset)
        throw EngineError(EngineError::Code::Generic, QStringLiteral("subset"),
            QStringLiteral("The characters of “%1” cannot be embedded.").arg(QLatin1String(font->name)));
    const BlobPtr content =
        result.isPostScript ? postScriptOutlines(subset.get()) : BlobPtr(hb_face_reference_blob(subset.get()));
    result.content = {hb_blob_get_data(content.get(), nullptr), hb_blob_get_length(content.get())};
    result.count = int(hb_face_get_glyph_count(subset.get()));
    return result;
}

// Creates a TrueType font for invisible text. Its glyphs have widths, but no outlines.
FontFile createInvisibleFont(const Glyphs& glyphs)
{
    const FacePtr font(hb_face_builder_create());
    const auto addTable = [&](hb_tag_t tag, const std::vector<quint16>& numbers) {
        QByteArray table;
        QDataStream stream(&table, QIODevice::WriteOnly);
        for (const quint16 number : numbers)
            stream << number;
        const BlobPtr content(
            hb_blob_create(table.constData(), unsigned(table.size()), HB_MEMORY_MODE_DUPLICATE, nullptr, nullptr));
        hb_face_builder_add_table(font.get(), tag, content.get());
    };
    constexpr quint16 unit = 1000;
    const auto count = std::size_t(glyphs.rbegin()->first + 1);
    std::vector<quint16> widths(2 * count); // advance width and left side bearing of each glyph
    for (const auto& [number, glyph] : glyphs)
        widths[2 * std::size_t(number)] = quint16(std::lround(glyph.width * unit));
    addTable(HB_TAG('h', 'm', 't', 'x'), widths);
    addTable(HB_TAG('h', 'h', 'e', 'a'), {1, 0, 0, 0, 0, unit, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, quint16(count)});
    addTable(HB_TAG('h', 'e', 'a', 'd'),
        {1, 0, 0, 0, 0, 0, 0x5F0F, 0x3CF5, 0, unit, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0});
    addTable(HB_TAG('m', 'a', 'x', 'p'), {1, 0, quint16(count), 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0});
    addTable(HB_TAG('l', 'o', 'c', 'a'), std::vector<quint16>(count + 1));
    addTable(HB_TAG('g', 'l', 'y', 'f'), {0, 0});
    const BlobPtr file(hb_face_reference_blob(font.get()));
    return {.content = {hb_blob_get_data(file.get(), nullptr), hb_blob_get_length(file.get())}, .count = int(count)};
}

// Creates the /ToUnicode map, which viewers need to search and copy the text.
QByteArray toUnicodeMap(const Glyphs& glyphs)
{
    QByteArray map = "/CIDInit /ProcSet findresource begin 12 dict begin begincmap\n"
                     "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
                     "/CMapName /Adobe-Identity-UCS def /CMapType 2 def\n"
                     "1 begincodespacerange <0000> <FFFF> endcodespacerange\n";
    constexpr QChar wordJoiner(0x2060); // invisible; for glyphs without text, which would otherwise be copied as "�"
    QStringEncoder encode(QStringConverter::Utf16BE);
    for (const auto& [number, glyph] : glyphs) {
        const QByteArray code = encode(glyph.text.isEmpty() ? QString(wordJoiner) : glyph.text);
        map += "1 beginbfchar <" + QByteArray::number(number, 16).rightJustified(4, '0') + "> <" + code.toHex()
            + "> endbfchar\n";
    }
    return map + "endcmap CMapName currentdict /CMap defineresource pop end end\n";
}

// Creates the /CIDSet, which has one bit for each glyph in the file. PDF/A-1 requires it for font subsets.
QByteArray cidSet(const FontFile& file, const Glyphs& glyphs)
{
    const int count = file.isPostScript ? glyphs.rbegin()->first + 1 : file.count;
    QByteArray bits((count + 7) / 8, '\0');
    for (int number = 0; number < count; ++number)
        if (number == 0 || !file.isPostScript || glyphs.contains(number))
            bits[number / 8] = char(uchar(bits[number / 8]) | 0x80 >> number % 8);
    return bits;
}

// Returns the font name of a subset. It begins with a tag of six letters, which must differ from those of other subsets
// of the font.
QByteArray nameOfSubset(const fz_font* font, const QByteArray& toUnicode)
{
    QByteArray name = QCryptographicHash::hash(toUnicode, QCryptographicHash::Md5).left(6);
    for (char& letter : name)
        letter = char('A' + uchar(letter) % 26);
    return name + '+' + QByteArray(font->name).replace(' ', QByteArray());
}

Obj addDescriptor(PDFDoc& document, fz_font* font, const QByteArray& name, const FontFile& file)
{
    constexpr int symbolicFlag = 1 << 2;
    const fz_rect box = fz_font_bbox(context(), font);
    const double ascent = fz_font_ascender(context(), font) * 1000.0;
    Obj descriptor = document.createObject(NewDict());
    descriptor.put("Type", Name{"FontDescriptor"});
    descriptor.put("FontName", Name{name});
    descriptor.put("Flags", symbolicFlag);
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

void putWidths(Obj cidFont, const Glyphs& glyphs)
{
    Obj widths = cidFont.put("W", NewArray());
    for (const auto& [number, glyph] : glyphs) {
        widths.append(number);
        widths.append(std::vector<double>{glyph.width * 1000});
    }
}

} // namespace

Obj embedSubset(PDFDoc& document, fz_font* font, const Glyphs& glyphs, bool isVisible)
{
    const FontFile file = isVisible ? createSubset(font, glyphs) : createInvisibleFont(glyphs);
    const QByteArray toUnicode = toUnicodeMap(glyphs);
    const QByteArray name = nameOfSubset(font, toUnicode);

    Obj cidFont = document.createObject(NewDict());
    cidFont.put("Type", Name{"Font"});
    cidFont.put("Subtype", Name{file.isPostScript ? "CIDFontType0" : "CIDFontType2"});
    cidFont.put("BaseFont", Name{name});
    Obj systemInfo = cidFont.put("CIDSystemInfo", NewDict());
    systemInfo.put("Registry", QByteArray("Adobe"));
    systemInfo.put("Ordering", QByteArray("Identity"));
    systemInfo.put("Supplement", 0);
    cidFont.put("FontDescriptor", addDescriptor(document, font, name, file))
        .put("CIDSet", document.createStream(cidSet(file, glyphs)));
    if (!file.isPostScript)
        cidFont.put("CIDToGIDMap", Name{"Identity"});
    putWidths(cidFont, glyphs);

    Obj result = document.createObject(NewDict());
    result.put("Type", Name{"Font"});
    result.put("Subtype", Name{"Type0"});
    result.put("BaseFont", Name{name});
    result.put("Encoding", Name{"Identity-H"});
    result.put("DescendantFonts", NewArray()).append(cidFont);
    result.put("ToUnicode", document.createStream(toUnicode));
    return result;
}

} // namespace rudu::inner
