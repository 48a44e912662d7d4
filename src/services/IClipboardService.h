#pragma once

#include <services/IFile.h>

enum class ImageFormat { Bmp = 0, Gif = 1, Jpeg = 2, JpegXR = 3, Png = 4, Tiff = 5 };

// A picture as it stands in an image file, and its size in pixels.
struct EncodedImage {
    std::unique_ptr<QIODevice> stream;
    quint32 width = 0;
    quint32 height = 0;
};

class IClipboardService {
public:
    virtual ~IClipboardService() = default;

    virtual void addText(const QString& text) = 0;
    // No value when there is no text, or it cannot be read.
    virtual Task<std::optional<QString>> tryGetText() = 0;
    // The copied files that are images.
    virtual Task<std::vector<std::shared_ptr<IFile>>> tryGetImages() = 0;
    virtual Task<std::optional<EncodedImage>> tryGetBitmap(ImageFormat format = ImageFormat::Png) = 0;
    virtual void clear() = 0;
};
