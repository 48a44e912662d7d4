#include <engine/ElementBuilder.h>

#include <engine/inner/ImageAccess.h>
#include <engine/PDFDoc.h>

namespace rudu {

namespace {

Element elementOf(const Image& image, const Dimensions& size)
{
    Element element;
    element.type = Element::Type::Image;
    element.image = image;
    element.state.transform = {size.width(), 0, 0, size.height(), 0, 0};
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

Element ElementBuilder::createImage(const QByteArray& file) const
{
    const Image image = inner::ImageAccess::embed(*_document, file);
    return elementOf(image, Dimensions(image.width(), image.height()));
}

std::vector<Element> ElementBuilder::createImagePages(const QByteArray& file) const
{
    std::vector<Element> pages;
    for (const Image& image : inner::ImageAccess::embedPages(*_document, file))
        pages.push_back(elementOf(image, image.sizeOnPaper()));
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
