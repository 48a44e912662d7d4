#pragma once

#include <QFileDevice>

// QFile or QSaveFile that writes a block completely or reports an error. If the disk becomes full within a block, Qt's
// classes write the part that fits, and report no error.
template <class File> class CheckedWrites : public File {
public:
    using File::File;

protected:
    qint64 writeData(const char* data, qint64 size) override
    {
        for (qint64 done = 0; done < size;) {
            const qint64 count = File::writeData(data + done, size - done);
            if (count <= 0)
                return -1;
            done += count;
        }
        return size;
    }
};
