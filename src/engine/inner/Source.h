#pragma once

#include <engine/inner/Context.h>

#include <memory>
#include <QFile>
#include <QIODevice>

namespace rudu::inner {

// The bytes that a document was opened from. They stay as they are for as long as the document is open.
class Source {
public:
    explicit Source(std::shared_ptr<QIODevice> device) : _device(std::move(device)), _size(_device->size()) { }

    // A reader of its own: several may stand at different places, as long as one thread reads at a time.
    static StreamHold openStream(std::shared_ptr<Source> source);

    qint64 size() const { return _size; } // the file itself may grow
    qint64 read(qint64 offset, char* target, qint64 count);
    void copyTo(QIODevice& target) { copyTo(target, _size); }
    void copyTo(QIODevice& target, qint64 size); // the first so many bytes
    int handle() const; // of the file; -1 when there is none
    // Keeps the bytes in memory, because the device is about to be overwritten.
    void detachFrom(const QIODevice& device);

private:
    std::shared_ptr<QIODevice> _device;
    qint64 _size;
};

} // namespace rudu::inner
