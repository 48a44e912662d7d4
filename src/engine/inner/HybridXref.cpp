#include <engine/inner/HybridXref.h>

#include <engine/inner/Document.h>

#include <algorithm>
#include <vector>

namespace rudu::inner {

namespace {

pdf_xref_entry* entryIn(const pdf_xref& section, int64_t number)
{
    for (const pdf_xref_subsec* part = section.subsec; part; part = part->next)
        if (number >= part->start && number < part->start + part->len)
            return &part->table[number - part->start];
    return nullptr;
}

// Reads the cross-reference stream at this offset. Returns its entries for objects that the section's table marks as
// free.
std::vector<pdf_xref_entry> readXrefStream(pdf_document* pdf, const pdf_xref& section, int64_t streamOffset)
{
    int64_t start = 0;
    const ObjPtr list(call([&](fz_context* context) {
        int number = 0;
        int generation = 0;
        fz_seek(context, pdf->file, streamOffset, SEEK_SET);
        return pdf_parse_ind_obj(context, pdf, pdf->file, &number, &generation, &start, nullptr);
    }));
    const StreamPtr stream(
        call([&](fz_context* context) { return pdf_open_stream_with_offset(context, pdf, 0, list.get(), start); }));

    std::vector<pdf_xref_entry> hidden;
    call([&](fz_context* context) {
        pdf_obj* const sizes = pdf_dict_get(context, list.get(), PDF_NAME(W));
        const auto sizeOf = [&](int field) { return std::clamp(pdf_array_get_int(context, sizes, field), 0, 8); };
        const auto readField = [&](int field, uint64_t missing) {
            uint64_t value = sizeOf(field) > 0 ? 0 : missing;
            for (int i = 0; i < sizeOf(field); ++i)
                value = value << 8 | static_cast<uint8_t>(fz_read_byte(context, stream.get()));
            return int64_t(value);
        };
        if (sizeOf(0) + sizeOf(1) + sizeOf(2) == 0)
            return; // entries without any bytes would never reach the end of the stream
        pdf_obj* const ranges = pdf_dict_get(context, list.get(), PDF_NAME(Index)); // null: a single range from 0
        for (int range = 0; range == 0 || range < pdf_array_len(context, ranges); range += 2) {
            const int64_t first = pdf_array_get_int(context, ranges, range);
            const int64_t end = ranges ? first + pdf_array_get_int(context, ranges, range + 1) : section.num_objects;
            for (int64_t number = first; number < end && !fz_is_eof(context, stream.get()); ++number) {
                const int64_t type = readField(0, 1);
                const int64_t offset = readField(1, 0);
                const auto generation = static_cast<unsigned short>(readField(2, 0));
                const pdf_xref_entry* const listed = entryIn(section, number);
                if (!listed || listed->type != 'f' || (type != 1 && type != 2))
                    continue;
                pdf_xref_entry& found = hidden.emplace_back(*listed);
                found.type = type == 1 ? 'n' : 'o';
                found.ofs = offset;
                found.gen = generation;
            }
        }
    });
    return hidden;
}

// Whether the object exists, and is not stored in an object stream. Object streams must not be nested, because MuPDF
// would recurse endlessly.
bool isUncompressed(pdf_document* pdf, int64_t number)
{
    return call([&](fz_context* context) {
        return number > 0 && number < pdf_xref_len(context, pdf)
            && pdf_get_xref_entry_no_null(context, pdf, int(number))->type == 'n';
    });
}

} // namespace

void readHybridXref(pdf_document* pdf)
{
    if (call([&](fz_context* context) { return pdf_was_repaired(context, pdf) != 0; }))
        return; // the repair has found all objects
    const WithoutDecryption plain(pdf); // cross-reference streams are never encrypted
    for (int i = 0; i < pdf->num_xref_sections; ++i) {
        const pdf_xref& section = pdf->xref_sections[i];
        const int64_t streamOffset = call([&](fz_context* context) {
            return pdf_to_int64(context, pdf_dict_get(context, section.trailer, PDF_NAME(XRefStm)));
        });
        if (streamOffset <= 0)
            continue;
        const std::vector<pdf_xref_entry> hidden = readXrefStream(pdf, section, streamOffset);
        for (const pdf_xref_entry& found : hidden)
            if (found.type == 'n')
                *entryIn(section, found.num) = found;
        for (const pdf_xref_entry& found : hidden)
            if (found.type == 'o' && isUncompressed(pdf, found.ofs))
                *entryIn(section, found.num) = found;
    }
}

} // namespace rudu::inner
