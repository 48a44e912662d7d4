#pragma once

#include <engine/Obj.h>

namespace rudu {

namespace inner {
struct ImageAccess;
}

// An image in a PDF document. Stays readable when the document changes.
class Image {
public:
    Image() = default;

    explicit operator bool() const { return _image != nullptr; }
    int width() const; // in pixels
    int height() const;
    // In points, according to the resolution in the image file. If that is missing or not higher than that of a screen,
    // large images are reduced to the length of A3 or, if they are very long, to the width of A4.
    Dimensions sizeOnPaper() const;
    QByteArray toPng() const; // including transparency

private:
    friend struct inner::ImageAccess;
    Image(std::shared_ptr<void> image, Obj object) : _image(std::move(image)), _object(std::move(object)) { }

    std::shared_ptr<void> _image;
    Obj _object; // null for inline images
};

} // namespace rudu
