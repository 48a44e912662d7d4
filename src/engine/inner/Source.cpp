#include <engine/inner/Source.h>

#include <array>
#include <QBuffer>
#include <QFileInfo>

namespace rudu::inner {

namespace {

constexpr qint64 endSize = 4096; // size of the end of a file, by which `reopen` recognizes it

// State of an fz_stream that reads from a source.
struct Reader {
    std::shared_ptr<Source> source;
    qint64 offset = 0;
    // At the end of the file, MuPDF puts back a byte that it has not read, and then reads it. So there is an extra byte
    // before the buffer.
    std::array<unsigned char, 1 + 16384> buffer = {' '};

    unsigned char* begin() { return buffer.data() + 1; }
};

int readBlock(fz_context* context, fz_stream* stream, size_t)
{
    auto* const reader = static_cast<Reader*>(stream->state);
    const qint64 count = reader->source->read(
        reader->offset, reinterpret_cast<char*>(reader->begin()), qint64(reader->buffer.size()) - 1);
    if (count < 0) // with another error code, MuPDF would repair the document without the rest of the file
        fz_throw(context, FZ_ERROR_TRYLATER, Source::readErrorMessage);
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

} // namespace

StreamPtr Source::openStream(std::shared_ptr<Source> source)
{
    auto reader = std::make_unique<Reader>();
    reader->source = std::move(source);
    unsigned char* const begin = reader->begin();
    const auto drop = [](fz_context*, void* state) { delete static_cast<Reader*>(state); };
    // Releases the reader first, because MuPDF deletes it if it cannot create the stream.
    void* const state = reader.release();
    StreamPtr stream(call([&](fz_context* context) { return fz_new_stream(context, state, readBlock, drop); }));
    stream->seek = seekTo;
    stream->rp = stream->wp = begin;
    return stream;
}

Source::Source(std::shared_ptr<QIODevice> device) : _device(std::move(device)), _size(_device->size())
{
    const auto* const file = qobject_cast<const QFile*>(_device.get());
    if (!file || !_device->seek(std::max<qint64>(0, _size - endSize)))
        return;
    _path = file->fileName();
    _end = _device->read(endSize);
}

qint64 Source::read(qint64 offset, char* target, qint64 count)
{
    if (offset >= _size)
        return 0;
    const auto readOnce = [&] {
        const bool isAtOffset = _device->pos() == offset || _device->seek(offset);
        return isAtOffset ? _device->read(target, qMin(count, _size - offset)) : -1;
    };
    qint64 done = readOnce();
    if (done <= 0 && reopen()) // 0: the file is shorter now, as after a crash of its server
        done = readOnce();
    _hasFailed |= done <= 0;
    return done > 0 ? done : -1;
}

// Opens the file again, because open files stay unusable after their disk was disconnected, even if it is connected
// again. The end of the file identifies it, because a PDF ends with the offsets of its objects.
bool Source::reopen()
{
    const QString path = [&] {
        const std::lock_guard lock(_pathMutex);
        return _path;
    }();
    if (path.isEmpty() || _end.isEmpty())
        return false;
    auto file = std::make_shared<QFile>(path);
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered) || !file->seek(_size - _end.size())
        || file->read(_end.size()) != _end)
        return false;
    _device = std::move(file);
    return true;
}

void Source::setPath(const QString& path)
{
    const std::lock_guard lock(_pathMutex);
    _path = path;
}

void Source::copyTo(QIODevice& target, qint64 size)
{
    QByteArray block(1 << 20, Qt::Uninitialized);
    for (qint64 offset = 0; offset < size;) {
        const qint64 count = read(offset, block.data(), qMin(block.size(), size - offset));
        if (count <= 0)
            throw StorageError(QString::fromUtf8(readErrorMessage));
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

void Source::detachFrom(const QString& path)
{
    const auto* const file = qobject_cast<const QFileDevice*>(_device.get());
    if (!file || QFileInfo(file->fileName()) != QFileInfo(path))
        return;
    auto copy = std::make_shared<QBuffer>();
    copy->open(QIODevice::ReadWrite);
    copyTo(*copy);
    _device = std::move(copy);
}

} // namespace rudu::inner
