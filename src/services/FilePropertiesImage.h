#pragma once

#include <optional>
#include <QDateTime>
#include <QString>
#include <vector>

// The values 1 to 8 are those of the EXIF orientation tag.
enum class PhotoOrientation {
    Unspecified = 0,
    Normal = 1,
    FlipHorizontal = 2,
    Rotate180 = 3,
    FlipVertical = 4,
    Transpose = 5,
    Rotate270 = 6,
    Transverse = 7,
    Rotate90 = 8
};

struct FilePropertiesImage {
    QString title;
    quint32 rating = 0; // from 1 to 99; 0 if there is none
    std::optional<QDateTime> dateTaken;
    QString cameraModel;
    QString cameraManufacturer;
    quint32 height = 0; // pixels
    std::vector<QString> keywords;
    std::optional<double> latitude; // degrees
    std::optional<double> longitude;
    PhotoOrientation orientation = PhotoOrientation::Unspecified;
    std::vector<QString> peopleNames;
    quint32 width = 0;
};
