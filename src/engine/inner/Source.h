#pragma once

#include <engine/inner/Context.h>

#include <memory>
#include <mutex>
#include <QFile>
#include <QIODevice>

namespace rudu::inner {

// The bytes that a document was opened from. They stay as they are for as long as the document is open.
class Source {
public:
    static constexpr char awayText[] =
        "Quillmark cannot read its copy of the document. Check that the disk with your home folder is still connected.";

    explicit Source(std::shared_ptr<QIODevice> device);

    // A reader of its own: several may stand at different places, as long as one thread reads at a time.
    static StreamHold openStream(std::shared_ptr<Source> source);

    qint64 size() const { return _size; } // the file itself may grow
    qint64 read(qint64 offset, char* target, qint64 count);
    void copyTo(QIODevice& target) { copyTo(target, _size); }
    void copyTo(QIODevice& target, qint64 size); // the first so many bytes
    bool hasFailed() const { return _hasFailed; } // at any time
    int handle() const; // of the file; -1 when there is none
    // Keeps the bytes in memory, because the device is about to be overwritten.
    void detachFrom(const QIODevice& device);
    void setPath(const QString& path); // of a file that begins with these bytes; or none. From any thread

private:
    bool findAgain();

    std::shared_ptr<QIODevice> _device;
    qint64 _size;
    std::mutex _pathMutex;
    QString _path;
    QByteArray _end;
    bool _hasFailed = false;
};

} // namespace rudu::inner
