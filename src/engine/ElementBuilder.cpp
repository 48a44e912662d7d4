#include <engine/ElementBuilder.h>

#include <engine/inner/ImageAccess.h>
#include <engine/PDFDoc.h>

namespace rudu {

namespace {

Element elementOf(const Image& image, const Rectangle2D& box)
{
    Element element;
    element.type = Element::Type::Image;
    element.image = image;
    element.state.transform = {box.width(), 0, 0, box.height(), box.minX(), box.minY()};
    return element;
}

} // namespace

ElementBuilder::ElementBuilder(PDFDoc& document) : _document(document.shared_from_this()) { }

Element ElementBuilder::createPath(PathGeometry2D path) const
{
    Element element;
    element.type = Element::Type::Path;
    element.path = std::move(path);
    return element;
}

Element ElementBuilder::createImage(const QByteArray& file, const Rectangle2D& box) const
{
    return elementOf(inner::ImageAccess::embed(*_document, file), box);
}

Element ElementBuilder::createImage(const QByteArray& file) const
{
    Element element = createImage(file, {0, 0, 1, 1});
    element.state.transform = Matrix2D::createScale(element.image.width(), element.image.height());
    return element;
}

std::vector<Element> ElementBuilder::createImagePages(const QByteArray& file) const
{
    std::vector<Element> pages;
    for (const Image& image : inner::ImageAccess::embedPages(*_document, file)) {
        const Dimensions size = image.sizeOnPaper();
        pages.push_back(elementOf(image, {0, 0, size.width(), size.height()}));
    }
    return pages;
}

Element ElementBuilder::createText(const QString& text, const QString& fontFamily, double fontSize) const
{
    Element element;
    element.type = Element::Type::Text;
    element.text.text = text;
    element.text.fontFamily = fontFamily;
    element.text.fontSize = fontSize;
    element.text.lineHeight = fontSize;
    return element;
}

} // namespace rudu
