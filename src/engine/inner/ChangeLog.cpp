#include <engine/inner/ChangeLog.h>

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
    _written.clear();
    _revision = 0;
    _chain = 0;
    _lastXref = Access::pdf(_document)->startxref;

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

void ChangeLog::openFile(const QString& path)
{
    _file.setFileName(path);
    if (!_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered | QIODevice::ExistingOnly))
        throw StorageError(QStringLiteral("Cannot write '%1': %2").arg(path, _file.errorString()));
}

// What a failed try left behind is written over: the end moves only when the disk has everything.
void ChangeLog::write(const QByteArray& bytes)
{
    if (!_file.resize(_end) || !_file.seek(_end) || _file.write(bytes) != bytes.size())
        throw StorageError(QStringLiteral("Cannot write '%1': %2").arg(_file.fileName(), _file.errorString()));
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
    pdf_document* const pdf = Access::pdf(_document);
    Section next;
    next.revision = _document.revision();
    next.isWhole = _chain >= longestChain;
    if (pdf->num_incremental_sections == 0) // then every object counts as changed
        return next;

    const int count = call([&](fz_context* context) { return pdf_xref_len(context, pdf); });
    pdf_obj* const trailer = call([&](fz_context* context) { return pdf_trailer(context, pdf); });
    const int encryption =
        call([&](fz_context* context) { return pdf_to_num(context, pdf_dict_gets(context, trailer, "Encrypt")); });
    QByteArray body;
    for (int number = 1; number < count; ++number) {
        const pdf_xref_entry* const entry = call([&](fz_context* context) {
            return pdf_xref_is_incremental(context, pdf, number) ? pdf_get_xref_entry_no_null(context, pdf, number)
                                                                 : nullptr;
        });
        if (!entry)
            continue;
        const QByteArray text = print(entry->obj); // a deleted one is written as null
        const auto old = _written.find(number);
        if (old != _written.end() && old->second.stream.get() == entry->stm_buf && old->second.text == text)
            continue;
        next.written[number] = describe(*entry, text, offset + markSize + body.size());
        body += fullText(*entry, number, number == encryption ? nullptr : pdf->crypt);
    }
    // The trailer changes too: a new `Info`, say. It is kept as number 0, the head of the list of free objects.
    const QByteArray trailerText = print(trailer);
    const auto oldTrailer = _written.find(0);
    if (next.written.empty() && oldTrailer != _written.end() && oldTrailer->second.text == trailerText)
        return next;
    next.written[0] = {QByteArray(trailerText.constData(), trailerText.size()), nullptr, "0000000000 65535 f\r\n"};

    std::map<int, Written> listed = next.written;
    if (next.isWhole)
        listed.insert(_written.begin(), _written.end()); // the new ones stay
    next.xref = offset + markSize + body.size();
    const qint64 previous = next.isWhole ? pdf->startxref : _lastXref;
    const ObjHold ending(call([&](fz_context* context) {
        pdf_obj* const copy = pdf_copy_dict(context, trailer);
        for (const char* key : {"Type", "W", "Index", "Filter", "DecodeParms", "Length", "XRefStm"})
            pdf_dict_dels(context, copy, key);
        pdf_dict_put_int(context, copy, PDF_NAME(Size), count);
        pdf_dict_put_int(context, copy, PDF_NAME(Prev), previous);
        pdf_dict_puts(context, copy, changesKey, PDF_TRUE);
        return copy;
    }));
    body += crossReferences(listed) + "trailer\n" + print(ending.get()) + "\nstartxref\n"
        + QByteArray::number(next.xref) + "\n%%EOF\n";
    next.bytes = markOf(body) + body;
    return next;
}

ChangeLog::Written ChangeLog::describe(const pdf_xref_entry& entry, const QByteArray& text, qint64 offset) const
{
    Written written;
    written.text = QByteArray(text.constData(), text.size());
    if (entry.stm_buf)
        written.stream = {fz_keep_buffer(context(), entry.stm_buf), Drop<fz_drop_buffer>()};
    written.place = QByteArray::number(offset).rightJustified(10, '0') + ' '
        + QByteArray::number(entry.gen).rightJustified(5, '0') + " n\r\n";
    return written;
}

QByteArray ChangeLog::fullText(const pdf_xref_entry& entry, int number, pdf_crypt* crypt)
{
    pdf_document* const pdf = Access::pdf(_document);
    const QByteArray head = QByteArray::number(number) + ' ' + QByteArray::number(entry.gen) + " obj\n";
    if (!call([&](fz_context* context) { return pdf_obj_num_is_stream(context, pdf, number); }))
        return head + print(entry.obj, crypt, number, entry.gen) + "\nendobj\n";

    // Deciphered, but still compressed; of a stream whose dictionary alone changed, it stands in the opened file.
    const BufferHold raw(call([&](fz_context* context) { return pdf_load_raw_stream_number(context, pdf, number); }));
    unsigned char* bytes = nullptr;
    const std::size_t size = fz_buffer_storage(context(), raw.get(), &bytes);
    QByteArray data;
    const auto add = [](fz_context*, void* target, const unsigned char* part, std::size_t length) {
        static_cast<QByteArray*>(target)->append(reinterpret_cast<const char*>(part), qsizetype(length));
    };
    call([&](fz_context* context) { // without a key it passes the bytes on
        pdf_encrypt_data(context, crypt, number, entry.gen, add, &data, bytes, size);
    });
    const ObjHold dictionary(call([&](fz_context* context) {
        pdf_obj* const copy = pdf_copy_dict(context, entry.obj);
        pdf_dict_put_int(context, copy, PDF_NAME(Length), data.size());
        return copy;
    }));
    return head + print(dictionary.get(), crypt, number, entry.gen) + "\nstream\n" + data + "\nendstream\nendobj\n";
}

QByteArray ChangeLog::crossReferences(const std::map<int, Written>& listed) const
{
    QByteArray table = "xref\n";
    for (auto first = listed.begin(), last = first; first != listed.end(); first = last) {
        QByteArray run;
        int length = 0;
        for (; last != listed.end() && last->first == first->first + length; ++last, ++length)
            run += last->second.place;
        table += QByteArray::number(first->first) + ' ' + QByteArray::number(length) + '\n' + run;
    }
    return table;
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
