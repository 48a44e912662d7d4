#include <engine/inner/ChangeLog.h>

#include <engine/inner/OpenedFile.h>
#include <engine/inner/WithoutRemoved.h>
#include <framework/ReplaceFile.h>

#include <QCryptographicHash>
#include <QFileInfo>
#include <sys/stat.h>

namespace rudu::inner {

namespace {

const QByteArray markerStart = "\n%changes ";
constexpr int lengthDigits = 12;
constexpr int markerSize = 10 + lengthDigits + 1 + 40 + 1;

// Returns the marker that precedes a section: a PDF comment with the length and hash of the section.
QByteArray markerOf(const QByteArray& section)
{
    return markerStart + QByteArray::number(section.size()).rightJustified(lengthDigits, '0') + ' '
        + QCryptographicHash::hash(section, QCryptographicHash::Sha1).toHex() + '\n';
}

bool isSameFile(int handle, const QString& path)
{
    struct stat one = {};
    struct stat other = {};
    return handle >= 0 && ::fstat(handle, &one) == 0 && ::stat(QFile::encodeName(path).constData(), &other) == 0
        && one.st_dev == other.st_dev && one.st_ino == other.st_ino;
}

// Copies the arrays and dictionaries only. Numbers and strings are shared, because MuPDF replaces them instead of
// changing them.
ObjPtr copyOf(pdf_obj* object)
{
    return ObjPtr(call([&](fz_context* context) { return pdf_deep_copy_obj(context, object); }));
}

// Compares dictionaries entry by entry, because `pdf_objcmp` never treats a stream's dictionary as equal to its copy.
bool isSame(fz_context* context, pdf_obj* copy, pdf_obj* object)
{
    const auto isDict = [&](pdf_obj* one) { return !pdf_is_indirect(context, one) && pdf_is_dict(context, one); };
    if (!isDict(copy) || !isDict(object))
        return pdf_objcmp(context, copy, object) == 0;
    const int count = pdf_dict_len(context, object);
    bool areSame = pdf_dict_len(context, copy) == count;
    for (int i = 0; i < count && areSame; ++i)
        areSame = pdf_objcmp(context, pdf_dict_get_key(context, copy, i), pdf_dict_get_key(context, object, i)) == 0
            && pdf_objcmp(context, pdf_dict_get_val(context, copy, i), pdf_dict_get_val(context, object, i)) == 0;
    return areSame;
}

} // namespace

bool ChangeLog::isPossibleFor(const PDFDoc& document)
{
    const EditLock lock(document); // reads the whole document first, which determines `wasRepaired`
    const State& state = Access::state(document);
    return state.source && !state.isLocked && !state.wasRepaired;
}

bool ChangeLog::endsWithSection(const QByteArray& content)
{
    // QByteArray::lastIndexOf reads out of bounds if the array is shorter than the pattern.
    const qsizetype at = content.size() < markerSize ? -1 : content.lastIndexOf(markerStart);
    return at >= 0 && markerOf(content.mid(at + markerSize)) == content.mid(at, markerSize);
}

qint64 ChangeLog::completeSize(const QByteArray& content)
{
    if (content.size() < markerSize)
        return content.size();
    bool isTruncated = !content.endsWith("%%EOF\n");
    qint64 completeEnd = 0;
    qint64 hashBudget = 4 * content.size(); // limits the time for malicious files with many markers
    for (qsizetype at = content.lastIndexOf(markerStart); at > 0; at = content.lastIndexOf(markerStart, at - 1)) {
        const qint64 size = content.mid(at + markerStart.size(), lengthDigits).toLongLong();
        const qint64 end = at + markerSize + size;
        if (size < 0 || end > content.size() || (hashBudget -= size) < 0)
            continue;
        // Attachments and images may contain markers, too. Their sections are ignored, because they end before the
        // section that contains the attachment or image.
        if (markerOf(QByteArray::fromRawData(content.constData() + at + markerSize, size))
            == content.mid(at, markerSize))
            completeEnd = std::max(completeEnd, end);
        if (completeEnd == content.size())
            return completeEnd;
        // This section ends with the file, but its hash is wrong: after a crash, a file may have its new size without
        // the new data.
        isTruncated |= end == content.size();
    }
    return isTruncated && completeEnd > 0 ? completeEnd : content.size();
}

bool ChangeLog::consistsOfSections(qint64 offset, Source& source)
{
    QByteArray marker(markerSize, '\0');
    while (source.read(offset, marker.data(), markerSize) == markerSize && marker.startsWith(markerStart)) {
        const qint64 size = marker.mid(markerStart.size(), lengthDigits).toLongLong();
        if (size < 0)
            return false;
        offset += markerSize + size;
    }
    return offset == source.size();
}

void ChangeLog::save(const QString& path)
{
    if (!isCurrentFile(path))
        return begin(path);
    if (_revision == _document.revision())
        return;
    Section next = makeSection(_end);
    if (!next.bytes.isEmpty())
        write(next.bytes);
    recordSection(std::move(next));
}

// Whether the file is still the one to which this object has written. A complete save may have replaced it with a file
// that lacks objects which undo needs.
bool ChangeLog::isCurrentFile(const QString& path) const
{
    return isSameFile(_file.handle(), path) && _file.size() >= _end;
}

void ChangeLog::begin(const QString& path)
{
    const Source& source = *Access::state(_document).source;
    _file.close();
    _revision = 0;
    _chainLength = 0;
    collectEarlierSections();
    const auto isOpenedFile = [&] {
        const ReadLock lock(_document);
        return isSameFile(source.handle(), path) && QFileInfo(path).size() == source.size();
    };

    // The marker of an empty section. It is written first, so that the end of the opened file can be found even if the
    // program dies while writing the first real section.
    const QByteArray start = markerOf({});
    if (isOpenedFile()) {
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
    recordSection(std::move(all));
}

// Fills `_written` with the objects that were saved to the working copy before the document was opened. The first new
// cross-reference section lists them again, so that its /Prev can skip their old sections, and the chain of sections
// stays short.
void ChangeLog::collectEarlierSections()
{
    const EditLock lock(_document);
    const OpenedFile opened(_document);
    pdf_document* const pdf = Access::pdf(_document);
    _written.clear();
    _openedSize = opened.isKnown() ? opened.size() : 0;
    _openedXref = opened.isKnown() ? opened.xref() : pdf->startxref;
    for (const int number : opened.isKnown() ? opened.changedObjects() : std::set<int>()) {
        const pdf_xref_entry* const entry =
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, pdf, number); });
        _written[number] = {{entry->ofs, entry->gen}, std::nullopt, nullptr};
    }
}

void ChangeLog::openFile(const QString& path)
{
    _file.setFileName(path);
    if (!_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered | QIODevice::ExistingOnly))
        throw StorageError(QStringLiteral("Cannot write “%1”: %2").arg(path, _file.errorString()));
}

// Appends the bytes at `_end`, which only moves once they are all on disk. So the next call overwrites the remains of a
// failed write.
void ChangeLog::write(const QByteArray& bytes)
{
    if (!_file.resize(_end) || !_file.seek(_end) || _file.write(bytes) != bytes.size())
        throw StorageError(QStringLiteral("Cannot write “%1”: %2").arg(_file.fileName(), _file.errorString()));
    syncFile(_file);
    _end += bytes.size();
}

void ChangeLog::recordSection(Section section)
{
    _revision = section.revision;
    if (section.bytes.isEmpty())
        return;
    _lastXref = section.xref;
    _chainLength = section.isCumulative ? 1 : _chainLength + 1;
    for (auto& [number, written] : section.written)
        _written[number] = std::move(written);
}

// Creates the section that the next save appends. The document is only locked during this call, not while the section
// is written to the file.
ChangeLog::Section ChangeLog::makeSection(qint64 offset)
{
    constexpr int maxChainLength = 50; // MuPDF needs seconds to open a file with thousands of linked sections
    const EditLock lock(_document);
    const WithoutRemoved hidden(_document);
    pdf_document* const pdf = Access::pdf(_document);
    Section next;
    next.revision = _document.revision();
    next.isCumulative = _chainLength == 0 || _chainLength >= maxChainLength;
    if (pdf->num_incremental_sections == 0) // no changes; `pdf_xref_is_incremental` would return true for all objects
        return next;

    const int count = call([&](fz_context* context) { return pdf_xref_len(context, pdf); });
    pdf_obj* const trailer = call([&](fz_context* context) { return pdf_trailer(context, pdf); });
    const int encryption = encryptionNumber(pdf);
    const auto& unreadable = Access::state(_document).unreadable;
    std::vector<int> changed; // objects changed since the document was opened
    call([&](fz_context* context) { // one `call` for all objects, because a notebook may have 600,000 of them
        for (int number = 1; number < count; ++number)
            if (pdf_xref_is_incremental(context, pdf, number))
                changed.push_back(number);
    });
    QByteArray body;
    for (const int number : changed) {
        if (number == encryption || unreadable.contains(number))
            continue;
        const pdf_xref_entry* const entry =
            call([&](fz_context* context) { return pdf_get_xref_entry_no_null(context, pdf, number); });
        if (isWritten(number, entry->obj, entry->stm_buf))
            continue;
        next.written[number] = {ObjectWriter::positionOf(*entry, offset + markerSize + body.size()), copyOf(entry->obj),
            BufferPtr(fz_keep_buffer(context(), entry->stm_buf))};
        body += _writer.serialize(*entry, number); // deleted objects are written as null
    }
    // The trailer may have changed, too, for example its /Info entry. `_written` contains the trailer under number 0,
    // because no real object has this number.
    if (next.written.empty() && isWritten(0, trailer, nullptr))
        return next;
    next.written[0] = {ObjectWriter::freeListHead, copyOf(trailer), nullptr};

    ObjectWriter::FilePositions listed(next.written.begin(), next.written.end());
    if (next.isCumulative)
        listed.insert(_written.begin(), _written.end()); // does not replace entries from `next.written`
    next.xref = offset + markerSize + body.size();
    body += _writer.xrefAndTrailer(
        std::move(listed), count, next.xref, next.isCumulative ? _openedXref : _lastXref, {_openedSize, _openedXref});
    next.bytes = markerOf(body) + body;
    return next;
}

bool ChangeLog::isWritten(int number, pdf_obj* object, const fz_buffer* stream) const
{
    const auto found = _written.find(number);
    return found != _written.end() && found->second.copy && found->second.stream.get() == stream
        && call([&](fz_context* context) { return isSame(context, found->second.copy->get(), object); });
}

} // namespace rudu::inner
