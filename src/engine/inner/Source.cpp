#include <engine/inner/Source.h>

#include <array>
#include <QBuffer>
#include <QFileInfo>

namespace rudu::inner {

namespace {

// The place of one reader in the source.
struct Reader {
    std::shared_ptr<Source> source;
    qint64 offset = 0;
    // MuPDF puts a byte back also when there was none to read, and then reads it: so one stands before the others.
    std::array<unsigned char, 1 + 16384> buffer = {' '};

    unsigned char* begin() { return buffer.data() + 1; }
};

int readOn(fz_context* context, fz_stream* stream, size_t)
{
    auto* const reader = static_cast<Reader*>(stream->state);
    const qint64 count = reader->source->read(
        reader->offset, reinterpret_cast<char*>(reader->begin()), qint64(reader->buffer.size()) - 1);
    if (count < 0)
        fz_throw(context, FZ_ERROR_GENERIC, "the file cannot be read any more");
    if (count == 0)
        return EOF;
    reader->offset += count;
    stream->pos = reader->offset;
    stream->rp = reader->begin();
    stream->wp = stream->rp + count;
    return *stream->rp++;
}

void seekTo(fz_context* context, fz_stream* stream, int64_t offset, int whence)
{
    auto* const reader = static_cast<Reader*>(stream->state);
    if (whence == SEEK_END)
        offset += reader->source->size();
    else if (whence == SEEK_CUR)
        offset += stream->pos - (stream->wp - stream->rp);
    if (offset < 0)
        fz_throw(context, FZ_ERROR_GENERIC, "cannot seek before the beginning of the file");
    reader->offset = offset;
    stream->pos = offset;
    stream->rp = stream->wp = reader->begin();
}

bool isSameFile(const QIODevice& a, const QIODevice& b)
{
    const auto* const first = qobject_cast<const QFileDevice*>(&a);
    const auto* const second = qobject_cast<const QFileDevice*>(&b);
    return first && second && QFileInfo(first->fileName()) == QFileInfo(second->fileName());
}

} // namespace

StreamHold Source::openStream(std::shared_ptr<Source> source)
{
    auto reader = std::make_unique<Reader>();
    reader->source = std::move(source);
    unsigned char* const begin = reader->begin();
    const auto drop = [](fz_context*, void* state) { delete static_cast<Reader*>(state); };
    // MuPDF drops the reader by itself when it cannot make the stream.
    void* const state = reader.release();
    StreamHold stream(call([&](fz_context* context) { return fz_new_stream(context, state, readOn, drop); }));
    stream->seek = seekTo;
    stream->rp = stream->wp = begin;
    return stream;
}

qint64 Source::read(qint64 offset, char* target, qint64 count)
{
    if (offset >= _size)
        return 0;
    if (_device->pos() != offset && !_device->seek(offset))
        return -1;
    return _device->read(target, qMin(count, _size - offset));
}

void Source::copyTo(QIODevice& target, qint64 size)
{
    QByteArray block(1 << 20, Qt::Uninitialized);
    for (qint64 offset = 0; offset < size;) {
        const qint64 count = read(offset, block.data(), qMin(block.size(), size - offset));
        if (count <= 0)
            throw StorageError(QStringLiteral("The document cannot be read any more. Save it under another name."));
        if (target.write(block.constData(), count) != count)
            throw StorageError(QStringLiteral("Cannot write the document: %1").arg(target.errorString()));
        offset += count;
    }
}

int Source::handle() const
{
    const auto* const file = qobject_cast<const QFileDevice*>(_device.get());
    return file ? file->handle() : -1;
}

void Source::detachFrom(const QIODevice& device)
{
    if (!isSameFile(*_device, device))
        return;
    auto copy = std::make_shared<QBuffer>();
    copy->open(QIODevice::ReadWrite);
    copyTo(*copy);
    _device = std::move(copy);
}

} // namespace rudu::inner
