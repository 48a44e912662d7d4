#include <engine/inner/ChangeLog.h>

#include <engine/inner/OpenedFile.h>
#include <engine/inner/WithoutRemoved.h>
#include <framework/ReplaceFile.h>

#include <QCryptographicHash>
#include <QFileInfo>
#include <sys/stat.h>

namespace rudu::inner {

namespace {

const QByteArray markStart = "\n%changes ";
constexpr int lengthDigits = 12;
constexpr int markSize = 10 + lengthDigits + 1 + 40 + 1;

// The comment before a section.
QByteArray markOf(const QByteArray& section)
{
    return markStart + QByteArray::number(section.size()).rightJustified(lengthDigits, '0') + ' '
        + QCryptographicHash::hash(section, QCryptographicHash::Sha1).toHex() + '\n';
}

bool isSameFile(int handle, const QString& path)
{
    struct stat one = {};
    struct stat other = {};
    return handle >= 0 && ::fstat(handle, &one) == 0 && ::stat(QFile::encodeName(path).constData(), &other) == 0
        && one.st_dev == other.st_dev && one.st_ino == other.st_ino;
}

// Of an object from a stream of objects, the entry tells its place there.
int generationOf(const pdf_xref_entry& entry)
{
    return entry.type == 'o' ? 0 : entry.gen;
}

// The first of each row of numbers without a gap, and the row's length.
template <class Listed> std::vector<std::pair<int, int>> runsOf(const Listed& listed)
{
    std::vector<std::pair<int, int>> runs;
    for (const auto& [number, object] : listed) {
        if (runs.empty() || number != runs.back().first + runs.back().second)
            runs.emplace_back(number, 0);
        ++runs.back().second;
    }
    return runs;
}

// Of these objects, takes out those that the given one names, and adds them to the others.
void addNamed(fz_context* context, pdf_obj* object, std::set<int>& later, std::vector<int>& found)
{
    if (pdf_is_indirect(context, object)) {
        if (later.erase(pdf_to_num(context, object)) > 0)
            found.push_back(pdf_to_num(context, object));
        return;
    }
    for (int i = 0; i < pdf_array_len(context, object); ++i)
        addNamed(context, pdf_array_get(context, object, i), later, found);
    for (int i = 0; i < pdf_dict_len(context, object); ++i)
        addNamed(context, pdf_dict_get_val(context, object, i), later, found);
}

void put(QIODevice& file, const QByteArray& text)
{
    if (file.write(text) != text.size())
        throw StorageError(QStringLiteral("Cannot write the document: %1").arg(file.errorString()));
}

} // namespace

bool ChangeLog::isPossibleFor(const PDFDoc& document)
{
    const EditLock settled(document); // only then it is known whether the document was repaired
    const State& state = Access::state(document);
    return state.source && !state.isLocked && !state.wasRepaired;
}

qint64 ChangeLog::wholeSize(const QByteArray& content)
{
    if (content.size() < markSize) // in a text that is shorter than its pattern, Qt searches outside of it
        return content.size();
    for (qsizetype at = content.lastIndexOf(markStart); at > 0; at = content.lastIndexOf(markStart, at - 1)) {
        const qint64 size = content.mid(at + markStart.size(), lengthDigits).toLongLong();
        const qint64 end = at + markSize + size;
        if (size >= 0 && end <= content.size()
            && markOf(QByteArray::fromRawData(content.constData() + at + markSize, size)) == content.mid(at, markSize))
            return end;
    }
    return content.size();
}

bool ChangeLog::isAllBehind(qint64 offset, Source& source)
{
    QByteArray mark(markSize, '\0');
    while (source.read(offset, mark.data(), markSize) == markSize && mark.startsWith(markStart)) {
        const qint64 size = mark.mid(markStart.size(), lengthDigits).toLongLong();
        if (size < 0)
            return false;
        offset += markSize + size;
    }
    return offset == source.size();
}

ChangeLog::ChangeLog(const PDFDoc& document)
    : _document(document), _buffer(call([](fz_context* context) { return fz_new_buffer(context, 4096); })),
      _output(call([&](fz_context* context) { return fz_new_output_with_buffer(context, _buffer.get()); }))
{
}

void ChangeLog::save(const QString& path)
{
    if (!isOurs(path))
        return begin(path);
    if (_revision == _document.revision())
        return;
    Section next = makeSection(_end);
    if (!next.bytes.isEmpty())
        write(next.bytes);
    keep(std::move(next));
}

// Somebody may have saved the document whole under this name meanwhile. What undo needs may be missing there.
bool ChangeLog::isOurs(const QString& path) const
{
    return isSameFile(_file.handle(), path) && _file.size() >= _end;
}

void ChangeLog::begin(const QString& path)
{
    const Source& source = *Access::state(_document).source;
    _file.close();
    _revision = 0;
    _chain = 0;
    takeOverSections();

    // The mark of an empty section tells where the opened bytes end, even if the first real one is torn.
    const QByteArray start = markOf({});
    if (isSameFile(source.handle(), path) && QFileInfo(path).size() == source.size()) {
        openFile(path);
        _end = source.size();
        write(start);
        return save(path);
    }
    Section all = makeSection(source.size() + start.size());
    replaceFile(path, [&](QIODevice& file) {
        const ReadLock lock(_document);
        Access::state(_document).source->copyTo(file);
        file.write(start + all.bytes);
    });
    openFile(path);
    _end = _file.size();
    keep(std::move(all));
}

// Those of earlier runs. The first one of this run also lists their objects, so that the chain stays short.
void ChangeLog::takeOverSections()
{
    const EditLock lock(_document);
    const OpenedFile opened(_document);
    pdf_document* const pdf = Access::pdf(_document);
    _written.clear();
    _openedSize = opened.isKnown() ? opened.size() : 0;
    _openedXref = opened.isKnown() ? opened.xref() : pdf->startxref;
    for (const int number : opened.isKnown() ? opened.laterObjects() : std::set<int>()) {
        const pdf_xref_entry* const entry =
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, pdf, number); });
        _written[number] = {{}, nullptr, entry->ofs, entry->gen};
    }
}

void ChangeLog::openFile(const QString& path)
{
    _file.setFileName(path);
    if (!_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered | QIODevice::ExistingOnly))
        throw StorageError(QStringLiteral("Cannot write “%1”: %2").arg(path, _file.errorString()));
}

// What a failed try left behind is written over: the end moves only when the disk has everything.
void ChangeLog::write(const QByteArray& bytes)
{
    if (!_file.resize(_end) || !_file.seek(_end) || _file.write(bytes) != bytes.size())
        throw StorageError(QStringLiteral("Cannot write “%1”: %2").arg(_file.fileName(), _file.errorString()));
    syncFile(_file);
    _end += bytes.size();
}

void ChangeLog::keep(Section section)
{
    _revision = section.revision;
    if (section.bytes.isEmpty())
        return;
    _lastXref = section.xref;
    _chain = section.isWhole ? 1 : _chain + 1;
    for (auto& [number, written] : section.written)
        _written[number] = std::move(written);
}

// The document is free again as soon as this is done; writing does not need it.
ChangeLog::Section ChangeLog::makeSection(qint64 offset)
{
    constexpr int longestChain = 50; // MuPDF needs seconds to open a file with some thousands
    const EditLock lock(_document);
    const WithoutRemoved hidden(_document);
    pdf_document* const pdf = Access::pdf(_document);
    Section next;
    next.revision = _document.revision();
    next.isWhole = _chain == 0 || _chain >= longestChain;
    if (pdf->num_incremental_sections == 0) // then every object counts as changed
        return next;

    const int count = call([&](fz_context* context) { return pdf_xref_len(context, pdf); });
    pdf_obj* const trailer = call([&](fz_context* context) { return pdf_trailer(context, pdf); });
    const int encryption = encryptionNumber(pdf);
    const auto& unreadable = Access::state(_document).unreadable;
    QByteArray body;
    for (int number = 1; number < count; ++number) {
        const pdf_xref_entry* const entry = call([&](fz_context* context) {
            return pdf_xref_is_incremental(context, pdf, number) ? pdf_get_xref_entry_no_null(context, pdf, number)
                                                                 : nullptr;
        });
        if (!entry || number == encryption || unreadable.contains(number))
            continue;
        const QByteArray text = print(entry->obj); // a deleted one is written as null
        const auto old = _written.find(number);
        if (old != _written.end() && old->second.stream.get() == entry->stm_buf && old->second.text == text)
            continue;
        next.written[number] = describe(*entry, text, offset + markSize + body.size());
        body += fullText(*entry, number);
    }
    // The trailer changes too: a new `Info`, say. It is kept as number 0, the head of the list of free objects.
    const QByteArray trailerText = print(trailer);
    const auto oldTrailer = _written.find(0);
    if (next.written.empty() && oldTrailer != _written.end() && oldTrailer->second.text == trailerText)
        return next;
    next.written[0] = {QByteArray(trailerText.constData(), trailerText.size()), nullptr, 0, 65535};

    std::map<int, Written> listed = next.written;
    if (next.isWhole)
        listed.insert(_written.begin(), _written.end()); // the new ones stay
    next.xref = offset + markSize + body.size();
    body += closing(std::move(listed), count, next.xref, next.isWhole ? _openedXref : _lastXref, true);
    next.bytes = markOf(body) + body;
    return next;
}

void ChangeLog::writeAppended(QIODevice& file)
{
    const EditLock lock(_document);
    const WithoutRemoved hidden(_document);
    const OpenedFile opened(_document);
    std::set<int> later = opened.laterObjects();
    std::vector<int> needed;
    std::erase_if(later, [&](int number) {
        const bool isOld = opened.hasObject(number);
        if (isOld)
            needed.push_back(number);
        return isOld;
    });
    follow(std::move(later), needed);
    Access::state(_document).source->copyTo(file, opened.size());
    writeObjects(file, needed, opened.objectCount(), opened.size(), opened.xref());
}

void ChangeLog::writeWhole(QIODevice& file)
{
    pdf_document* const pdf = Access::pdf(_document);
    const int count = call([&](fz_context* context) { return pdf_xref_len(context, pdf); });
    std::set<int> all;
    for (int number = 1; number < count; ++number)
        if (entryOf(number)->obj)
            all.insert(number);
    std::vector<int> needed;
    follow(std::move(all), needed);
    const QByteArray header = "%PDF-" + QByteArray::number(pdf->version / 10.0, 'f', 1) + "\n%\xE2\xE3\xCF\xD3";
    put(file, header);
    writeObjects(file, needed, 0, header.size(), 0);
}

void ChangeLog::follow(std::set<int> others, std::vector<int>& needed) const
{
    pdf_document* const pdf = Access::pdf(_document);
    call([&](fz_context* context) { addNamed(context, pdf_trailer(context, pdf), others, needed); });
    for (std::size_t i = 0; i < needed.size(); ++i)
        call([&](fz_context* context) { addNamed(context, entryOf(needed[i])->obj, others, needed); });
}

void ChangeLog::writeObjects(
    QIODevice& file, const std::vector<int>& numbers, int objectCount, qint64 offset, qint64 previous)
{
    std::map<int, Written> listed{{0, {{}, nullptr, 0, 65535}}};
    QByteArray text = "\n";
    for (const int number : numbers) {
        put(file, text);
        offset += text.size();
        listed[number] = describe(*entryOf(number), {}, offset);
        text = fullText(*entryOf(number), number);
    }
    put(file, text);
    offset += text.size();
    objectCount = std::max(objectCount, listed.rbegin()->first + 1);
    put(file, closing(std::move(listed), objectCount, offset, previous, false));
}

// The references to these objects, which stand right behind them, and the trailer.
QByteArray ChangeLog::closing(
    std::map<int, Written> listed, int objectCount, qint64 offset, qint64 previous, bool isCopy)
{
    pdf_document* const pdf = Access::pdf(_document);
    pdf_obj* const trailer = call([&](fz_context* context) { return pdf_trailer(context, pdf); });
    // Behind a table, some readers no longer find what stands in streams of objects. So a table follows tables only.
    const bool isStream =
        call([&](fz_context* context) { return pdf_dict_get(context, trailer, PDF_NAME(W)) != nullptr; });
    const ObjHold ending(call([&](fz_context* context) {
        pdf_obj* const copy = pdf_copy_dict(context, trailer);
        for (const char* key : {"Type", "W", "Index", "Filter", "DecodeParms", "Length", "XRefStm"})
            pdf_dict_dels(context, copy, key);
        pdf_dict_dels(context, copy, changesKey);
        pdf_dict_put_int(context, copy, PDF_NAME(Size), objectCount + isStream);
        if (previous > 0)
            pdf_dict_put_int(context, copy, PDF_NAME(Prev), previous);
        else
            pdf_dict_del(context, copy, PDF_NAME(Prev));
        if (isCopy) {
            pdf_obj* const opened = pdf_new_array(context, pdf, 2);
            pdf_dict_puts_drop(context, copy, changesKey, opened);
            pdf_array_push_int(context, opened, _openedSize);
            pdf_array_push_int(context, opened, _openedXref);
        }
        return copy;
    }));
    QByteArray text;
    if (isStream) {
        listed[objectCount] = {{}, nullptr, offset, 0};
        text = streamOf(listed, ending.get(), objectCount);
    } else {
        text = tableOf(listed) + "trailer\n" + print(ending.get()) + '\n';
    }
    return text + "startxref\n" + QByteArray::number(offset) + "\n%%EOF\n";
}

pdf_xref_entry* ChangeLog::entryOf(int number) const
{
    return call(
        [&](fz_context* context) { return pdf_get_xref_entry_no_null(context, Access::pdf(_document), number); });
}

ChangeLog::Written ChangeLog::describe(const pdf_xref_entry& entry, const QByteArray& text, qint64 offset) const
{
    Written written;
    written.text = QByteArray(text.constData(), text.size());
    if (entry.stm_buf)
        written.stream = {fz_keep_buffer(context(), entry.stm_buf), Drop<fz_drop_buffer>()};
    written.offset = offset;
    written.generation = generationOf(entry);
    return written;
}

QByteArray ChangeLog::fullText(const pdf_xref_entry& entry, int number)
{
    pdf_document* const pdf = Access::pdf(_document);
    const int generation = generationOf(entry);
    pdf_crypt* const key = number == encryptionNumber(pdf) ? nullptr : pdf->crypt;
    const QByteArray head = QByteArray::number(number) + ' ' + QByteArray::number(generation) + " obj\n";
    if (!call([&](fz_context* context) { return pdf_obj_num_is_stream(context, pdf, number); }))
        return head + print(entry.obj, key, number, generation) + "\nendobj\n";

    // A stream of which nothing but the dictionary may have changed stays as it stands in the opened file: enciphered
    // with this key, another one or none.
    const BufferHold raw = [&] {
        const WithoutKey asItIs(pdf);
        return BufferHold(call([&](fz_context* context) { return pdf_load_raw_stream_number(context, pdf, number); }));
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
    const ObjHold dictionary(call([&](fz_context* context) {
        pdf_obj* const copy = pdf_copy_dict(context, entry.obj);
        pdf_dict_put_int(context, copy, PDF_NAME(Length), data.size());
        return copy;
    }));
    return head + print(dictionary.get(), key, number, generation) + "\nstream\n" + data + "\nendstream\nendobj\n";
}

QByteArray ChangeLog::tableOf(const std::map<int, Written>& listed)
{
    QByteArray table = "xref\n";
    for (const auto& [first, length] : runsOf(listed)) {
        table += QByteArray::number(first) + ' ' + QByteArray::number(length) + '\n';
        for (int number = first; number < first + length; ++number) {
            const Written& object = listed.at(number);
            table += QByteArray::number(object.offset).rightJustified(10, '0') + ' '
                + QByteArray::number(object.generation).rightJustified(5, '0') + (number > 0 ? " n\r\n" : " f\r\n");
        }
    }
    return table;
}

// The same as an object of its own, which is also the trailer.
QByteArray ChangeLog::streamOf(const std::map<int, Written>& listed, pdf_obj* trailer, int ownNumber)
{
    QByteArray index;
    for (const auto& [first, length] : runsOf(listed))
        index += ' ' + QByteArray::number(first) + ' ' + QByteArray::number(length);
    const int offsetSize = listed.at(ownNumber).offset >> 32 ? 8 : 4;
    QByteArray data;
    const auto add = [&](qint64 value, int size) {
        while (size-- > 0)
            data += char(value >> (8 * size));
    };
    for (const auto& [number, object] : listed) {
        add(number > 0, 1);
        add(object.offset, offsetSize);
        add(object.generation, 2);
    }
    return QByteArray::number(ownNumber) + " 0 obj\n<</Type/XRef/W[1 " + QByteArray::number(offsetSize) + " 2]/Index["
        + index.trimmed() + "]/Length " + QByteArray::number(data.size()) + print(trailer).mid(2) + "\nstream\n" + data
        + "\nendstream\nendobj\n";
}

// Not a copy: valid until the next call.
QByteArray ChangeLog::print(pdf_obj* object, pdf_crypt* crypt, int number, int generation)
{
    unsigned char* data = nullptr;
    const auto size = call([&](fz_context* context) {
        fz_clear_buffer(context, _buffer.get());
        pdf_print_encrypted_obj(context, _output.get(), object, 1, 0, crypt, number, generation);
        return fz_buffer_storage(context, _buffer.get(), &data);
    });
    return QByteArray::fromRawData(reinterpret_cast<const char*>(data), qsizetype(size));
}

} // namespace rudu::inner
