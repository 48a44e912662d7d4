#pragma once

#include <engine/inner/Context.h>

#include <memory>
#include <mutex>
#include <QFile>
#include <QIODevice>

namespace rudu::inner {

// The bytes that a document was opened from. They do not change while the document is open.
class Source {
public:
    static constexpr char readErrorMessage[] =
        "Quillmark cannot read its copy of the document. Check that the disk with your home folder is still connected.";

    explicit Source(std::shared_ptr<QIODevice> device);

    // Creates a stream with its own position. Several streams can exist, but only one thread may read at a time.
    static StreamPtr openStream(std::shared_ptr<Source> source);

    qint64 size() const { return _size; } // without bytes that were appended to the file later
    qint64 read(qint64 offset, char* target, qint64 count);
    void copyTo(QIODevice& target) { copyTo(target, _size); }
    void copyTo(QIODevice& target, qint64 size); // the first `size` bytes
    bool hasFailed() const { return _hasFailed; }
    int handle() const; // file descriptor; -1 if the source is not a file
    // Copies the bytes to memory if they are in this file. Call this before the file is overwritten.
    void detachFrom(const QString& path);
    // Sets the file to open if the current one cannot be read any more. It must begin with the same bytes. Thread-safe.
    void setPath(const QString& path); // empty if there is no such file

private:
    bool reopen();

    std::shared_ptr<QIODevice> _device;
    qint64 _size;
    std::mutex _pathMutex;
    QString _path;
    QByteArray _end; // last bytes of the file, which identify it
    bool _hasFailed = false;
};

} // namespace rudu::inner
