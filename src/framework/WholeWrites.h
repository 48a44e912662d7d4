#pragma once

#include <QFileDevice>

// A QFile or QSaveFile that takes all of a block or fails with the reason. Where a disk becomes full within a block,
// Qt's own write what still fits and note no error.
template <class File> class WholeWrites : public File {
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
