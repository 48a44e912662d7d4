#pragma once

#include <QBuffer>
#include <QImage>

// Returns a JPEG file whose EXIF orientation rotates the image clockwise by 90 degrees, as cameras write it for photos
// in portrait format. QImageWriter cannot write EXIF data, and would rotate the pixels instead.
inline QByteArray rotatedPhoto(const QImage& image)
{
    constexpr char orientation[] = "\xFF\xE1\0\x22"
                                   "Exif\0\0MM\0*\0\0\0\x8\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0";
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    image.save(&file, "JPEG");
    return QByteArray(file.data()).insert(2, QByteArray(orientation, sizeof orientation));
}
