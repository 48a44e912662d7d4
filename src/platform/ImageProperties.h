#pragma once

#include <services/FilePropertiesImage.h>

// The size of the picture in an image file, and what the camera and the user wrote beside it.
FilePropertiesImage readImageProperties(const QString& path);

// Codes that no camera should write count as unspecified.
PhotoOrientation mapPhotoOrientation(qint64 code);
