#pragma once

#include <engine/Obj.h>

namespace rudu {

namespace inner {
struct Pictures;
}

// A picture inside a PDF file. It stays readable whatever happens to the document.
class Image {
public:
    Image() = default;

    explicit operator bool() const { return _image != nullptr; }
    int width() const; // in pixels
    int height() const;
    Dimensions sizeOnPaper() const; // in points, by the dots per inch that its file names
    QByteArray toPng() const; // with its transparency

private:
    friend struct inner::Pictures;
    Image(std::shared_ptr<void> image, Obj object) : _image(std::move(image)), _object(std::move(object)) { }

    std::shared_ptr<void> _image;
    Obj _object; // null when it stands in the middle of other content
};

} // namespace rudu
