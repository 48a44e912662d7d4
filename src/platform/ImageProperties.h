#pragma once

#include <services/FilePropertiesImage.h>

// Reads the size of an image and its metadata, such as the title, the date and the orientation.
FilePropertiesImage readImageProperties(const QString& path);

// Returns `Unspecified` for invalid codes.
PhotoOrientation mapPhotoOrientation(qint64 code);
