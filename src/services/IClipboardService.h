#pragma once

#include <services/IFile.h>

enum class ImageFormat { Bmp = 0, Gif = 1, Jpeg = 2, JpegXR = 3, Png = 4, Tiff = 5 };

// An encoded image and its size in pixels.
struct EncodedImage {
    std::unique_ptr<QIODevice> stream;
    quint32 width = 0;
    quint32 height = 0;
};

class IClipboardService {
public:
    virtual ~IClipboardService() = default;

    virtual void addText(const QString& text) = 0;
    // Returns nothing if the clipboard has no text, or if it cannot be read.
    virtual Task<std::optional<QString>> tryGetText() = 0;
    // Returns the image files among the copied files.
    virtual Task<std::vector<std::shared_ptr<IFile>>> tryGetImages() = 0;
    virtual Task<std::optional<EncodedImage>> tryGetBitmap(ImageFormat format = ImageFormat::Png) = 0;
    virtual void clear() = 0;
};
