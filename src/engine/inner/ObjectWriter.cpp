#include <engine/inner/ObjectWriter.h>

#include <engine/inner/OpenedFile.h>
#include <engine/inner/WithoutRemoved.h>

namespace rudu::inner {

namespace {

// Returns the first number and the length of each range of consecutive object numbers.
std::vector<std::pair<int, int>> consecutiveRanges(const ObjectWriter::FilePositions& listed)
{
    std::vector<std::pair<int, int>> ranges;
    for (const auto& [number, object] : listed) {
        if (ranges.empty() || number != ranges.back().first + ranges.back().second)
            ranges.emplace_back(number, 0);
        ++ranges.back().second;
    }
    return ranges;
}

// Finds all references in `object` to objects in `later`, and moves the numbers of these objects to `found`.
void moveReferenced(fz_context* context, pdf_obj* object, std::set<int>& later, std::vector<int>& found)
{
    if (pdf_is_indirect(context, object)) {
        if (later.erase(pdf_to_num(context, object)) > 0)
            found.push_back(pdf_to_num(context, object));
        return;
    }
    for (int i = 0; i < pdf_array_len(context, object); ++i)
        moveReferenced(context, pdf_array_get(context, object, i), later, found);
    for (int i = 0; i < pdf_dict_len(context, object); ++i)
        moveReferenced(context, pdf_dict_get_val(context, object, i), later, found);
}

QByteArray deflated(const QByteArray& data)
{
    constexpr int headerSize = 4; // bytes; qCompress puts the uncompressed size in front
    return qCompress(data).sliced(headerSize);
}

void put(QIODevice& file, const QByteArray& text)
{
    if (file.write(text) != text.size())
        throw StorageError(QStringLiteral("Cannot write the document: %1").arg(file.errorString()));
}

} // namespace

ObjectWriter::ObjectWriter(const PDFDoc& document)
    : _document(document), _buffer(call([](fz_context* context) { return fz_new_buffer(context, 4096); })),
      _output(call([&](fz_context* context) { return fz_new_output_with_buffer(context, _buffer.get()); }))
{
}

void ObjectWriter::writeIncremental(QIODevice& file)
{
    const EditLock lock(_document);
    const WithoutRemoved hidden(_document);
    const OpenedFile opened(_document);
    std::set<int> later = opened.changedObjects();
    std::vector<int> needed;
    std::erase_if(later, [&](int number) {
        const bool isOld = opened.hasObject(number);
        if (isOld)
            needed.push_back(number);
        return isOld;
    });
    collectReachable(std::move(later), needed);
    Access::state(_document).source->copyTo(file, opened.size());
    writeObjects(file, needed, opened.objectCount(), opened.size(), opened.xref());
}

void ObjectWriter::writeComplete(QIODevice& file, bool usesObjectStreams)
{
    pdf_document* const pdf = Access::pdf(_document);
    const int count = call([&](fz_context* context) { return pdf_xref_len(context, pdf); });
    std::set<int> all;
    for (int number = 1; number < count; ++number)
        if (entryOf(number)->obj)
            all.insert(number);
    std::vector<int> needed;
    collectReachable(std::move(all), needed);
    constexpr int firstWithObjectStreams = 15;
    const int version = usesObjectStreams ? std::max(pdf->version, firstWithObjectStreams) : pdf->version;
    const QByteArray header = "%PDF-" + QByteArray::number(version / 10.0, 'f', 1) + "\n%\xE2\xE3\xCF\xD3";
    put(file, header);
    writeObjects(file, needed, 0, header.size(), 0, usesObjectStreams);
}

void ObjectWriter::collectReachable(std::set<int> others, std::vector<int>& needed) const
{
    pdf_document* const pdf = Access::pdf(_document);
    call([&](fz_context* context) { moveReferenced(context, pdf_trailer(context, pdf), others, needed); });
    for (std::size_t i = 0; i < needed.size(); ++i)
        call([&](fz_context* context) { moveReferenced(context, entryOf(needed[i])->obj, others, needed); });
}

void ObjectWriter::writeObjects(QIODevice& file, const std::vector<int>& numbers, int objectCount, qint64 offset,
    qint64 previous, bool usesObjectStreams)
{
    FilePositions listed{{0, freeListHead}};
    std::vector<int> inObjectStreams;
    QByteArray text = "\n";
    for (const int number : numbers) {
        objectCount = std::max(objectCount, number + 1);
        if (usesObjectStreams && positionOf(*entryOf(number), 0).generation == 0 && !isStream(number)) {
            inObjectStreams.push_back(number);
            continue;
        }
        put(file, text);
        offset += text.size();
        listed[number] = positionOf(*entryOf(number), offset);
        text = serialize(*entryOf(number), number);
    }
    put(file, text);
    offset += text.size();
    constexpr std::size_t maxPerStream = 200; // to read one object, viewers decompress the whole stream
    for (std::size_t first = 0; first < inObjectStreams.size(); first += maxPerStream) {
        const auto part =
            std::span(inObjectStreams).subspan(first, std::min(maxPerStream, inObjectStreams.size() - first));
        text = serializeObjectStream(part, objectCount, listed);
        listed[objectCount++] = {offset, 0};
        put(file, text);
        offset += text.size();
    }
    put(file, xrefAndTrailer(std::move(listed), objectCount, offset, previous));
}

// Returns an object stream that contains these objects, and adds their positions to `listed`.
QByteArray ObjectWriter::serializeObjectStream(std::span<const int> numbers, int streamNumber, FilePositions& listed)
{
    QByteArray offsets;
    QByteArray objects;
    int index = 0;
    for (const int number : numbers) {
        listed[number] = {streamNumber, index++, true};
        offsets += QByteArray::number(number) + ' ' + QByteArray::number(objects.size()) + ' ';
        objects += print(entryOf(number)->obj) + '\n';
    }
    const QByteArray data = deflated(offsets + objects);
    return QByteArray::number(streamNumber) + " 0 obj\n<</Type/ObjStm/N "
        + QByteArray::number(qsizetype(numbers.size())) + "/First " + QByteArray::number(offsets.size())
        + "/Filter/FlateDecode/Length " + QByteArray::number(data.size()) + ">>\nstream\n" + data
        + "\nendstream\nendobj\n";
}

QByteArray ObjectWriter::xrefAndTrailer(
    FilePositions listed, int objectCount, qint64 offset, qint64 previous, const std::vector<qint64>& changes)
{
    pdf_document* const pdf = Access::pdf(_document);
    pdf_obj* const trailer = call([&](fz_context* context) { return pdf_trailer(context, pdf); });
    // If a cross-reference table follows a cross-reference stream, some viewers do not find the objects in object
    // streams. So a table is only written if the previous section is a table, too.
    const bool isStream = std::ranges::any_of(listed, [](const auto& one) { return one.second.isInObjectStream; })
        || call([&](fz_context* context) { return pdf_dict_get(context, trailer, PDF_NAME(W)) != nullptr; });
    const ObjPtr newTrailer(call([&](fz_context* context) {
        pdf_obj* const copy = pdf_copy_dict(context, trailer);
        for (const char* key : {"Type", "W", "Index", "Filter", "DecodeParms", "Length", "XRefStm"})
            pdf_dict_dels(context, copy, key);
        pdf_dict_dels(context, copy, changesKey);
        pdf_dict_put_int(context, copy, PDF_NAME(Size), objectCount + isStream);
        if (previous > 0)
            pdf_dict_put_int(context, copy, PDF_NAME(Prev), previous);
        else
            pdf_dict_del(context, copy, PDF_NAME(Prev));
        if (!changes.empty()) {
            pdf_obj* const list = pdf_new_array(context, pdf, int(changes.size()));
            pdf_dict_puts_drop(context, copy, changesKey, list);
            for (const qint64 value : changes)
                pdf_array_push_int(context, list, value);
        }
        return copy;
    }));
    QByteArray text;
    if (isStream) {
        listed[objectCount] = {offset, 0};
        text = xrefStream(listed, newTrailer.get(), objectCount);
    } else {
        text = xrefTable(listed) + "trailer\n" + print(newTrailer.get()) + '\n';
    }
    return text + "startxref\n" + QByteArray::number(offset) + "\n%%EOF\n";
}

pdf_xref_entry* ObjectWriter::entryOf(int number) const
{
    return call(
        [&](fz_context* context) { return pdf_get_xref_entry_no_null(context, Access::pdf(_document), number); });
}

bool ObjectWriter::isStream(int number) const
{
    return call(
        [&](fz_context* context) { return pdf_obj_num_is_stream(context, Access::pdf(_document), number) != 0; });
}

// For an object in an object stream, `entry.gen` is its index there, and its generation is 0.
ObjectWriter::FilePosition ObjectWriter::positionOf(const pdf_xref_entry& entry, qint64 offset)
{
    return {offset, entry.type == 'o' ? 0 : entry.gen};
}

QByteArray ObjectWriter::serialize(const pdf_xref_entry& entry, int number)
{
    pdf_document* const pdf = Access::pdf(_document);
    const int generation = positionOf(entry, 0).generation;
    pdf_crypt* const key = number == encryptionNumber(pdf) ? nullptr : pdf->crypt;
    const QByteArray head = QByteArray::number(number) + ' ' + QByteArray::number(generation) + " obj\n";
    if (!isStream(number))
        return head + print(entry.obj, key, number, generation) + "\nendobj\n";

    // If the data of a stream has not changed, it is copied from the opened file without decrypting it, because it may
    // be encrypted with another key or not at all.
    const BufferPtr raw = [&] {
        const WithoutDecryption noDecryption(pdf);
        return BufferPtr(call([&](fz_context* context) { return pdf_load_raw_stream_number(context, pdf, number); }));
    }();
    unsigned char* bytes = nullptr;
    const std::size_t size = fz_buffer_storage(context(), raw.get(), &bytes);
    QByteArray data = QByteArray::fromRawData(reinterpret_cast<const char*>(bytes), qsizetype(size));
    if (key && entry.stm_buf) {
        const auto add = [](fz_context*, void* target, const unsigned char* part, std::size_t length) {
            static_cast<QByteArray*>(target)->append(reinterpret_cast<const char*>(part), qsizetype(length));
        };
        data = {};
        call([&](fz_context* context) { pdf_encrypt_data(context, key, number, generation, add, &data, bytes, size); });
    }
    const ObjPtr dictionary(call([&](fz_context* context) {
        pdf_obj* const copy = pdf_copy_dict(context, entry.obj);
        pdf_dict_put_int(context, copy, PDF_NAME(Length), data.size());
        return copy;
    }));
    return head + print(dictionary.get(), key, number, generation) + "\nstream\n" + data + "\nendstream\nendobj\n";
}

QByteArray ObjectWriter::xrefTable(const FilePositions& listed)
{
    QByteArray table = "xref\n";
    for (const auto& [first, length] : consecutiveRanges(listed)) {
        table += QByteArray::number(first) + ' ' + QByteArray::number(length) + '\n';
        for (int number = first; number < first + length; ++number) {
            const FilePosition& object = listed.at(number);
            table += QByteArray::number(object.offset).rightJustified(10, '0') + ' '
                + QByteArray::number(object.generation).rightJustified(5, '0') + (number > 0 ? " n\r\n" : " f\r\n");
        }
    }
    return table;
}

// Returns a cross-reference stream, which is also the trailer.
QByteArray ObjectWriter::xrefStream(const FilePositions& listed, pdf_obj* trailer, int streamNumber)
{
    QByteArray index;
    for (const auto& [first, length] : consecutiveRanges(listed))
        index += ' ' + QByteArray::number(first) + ' ' + QByteArray::number(length);
    const int offsetSize = listed.at(streamNumber).offset >> 32 ? 8 : 4;
    QByteArray data;
    const auto add = [&](qint64 value, int size) {
        while (size-- > 0)
            data += char(value >> (8 * size));
    };
    for (const auto& [number, object] : listed) {
        add(object.isInObjectStream ? 2 : number > 0, 1);
        add(object.offset, offsetSize);
        add(object.generation, 2);
    }
    data = deflated(data);
    return QByteArray::number(streamNumber) + " 0 obj\n<</Type/XRef/W[1 " + QByteArray::number(offsetSize)
        + " 2]/Index[" + index.trimmed() + "]/Filter/FlateDecode/Length " + QByteArray::number(data.size())
        + print(trailer).mid(2) + "\nstream\n" + data + "\nendstream\nendobj\n";
}

QByteArray ObjectWriter::print(pdf_obj* object, pdf_crypt* crypt, int number, int generation)
{
    unsigned char* data = nullptr;
    const auto size = call([&](fz_context* context) {
        fz_clear_buffer(context, _buffer.get());
        const bool isTight = !hasEmptyName(context, object);
        pdf_print_encrypted_obj(context, _output.get(), object, isTight, 0, crypt, number, generation, nullptr);
        return fz_buffer_storage(context, _buffer.get(), &data);
    });
    return QByteArray::fromRawData(reinterpret_cast<const char*>(data), qsizetype(size));
}

} // namespace rudu::inner
