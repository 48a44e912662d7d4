#include <pdf/PageBackground.h>

#include <engine/ElementBuilder.h>
#include <engine/ElementWriter.h>
#include <pdf/AppearanceWriting.h>
#include <pdf/RuduExtensions.h>

rudu::Page RuduExtensions::createPage(rudu::PDFDoc& document, const Dimensions& size, ColorComponents background,
    const std::vector<IVectorElement2D>& pattern)
{
    constexpr ColorComponents white = 0xFFFFFFFF;
    const Rectangle2D box(0, 0, size.width(), size.height());
    rudu::Page page = document.createPage(box);
    page.setCropBox(box);
    const bool isPainted = !background.isTransparent() && background != white;
    if (!isPainted && pattern.empty())
        return page;

    rudu::ElementWriter writer(document);
    if (isPainted) {
        PathGeometry2D area;
        area.figures.push_back(PathFigure2D::createRectangle(box, true));
        rudu::Element element = rudu::ElementBuilder(document).createPath(area);
        element.isFilled = true;
        element.state.fillColor = toRudu(background);
        element.state.fillOpacity = background.opacity();
        writer.write(element);
    }
    for (const IVectorElement2D& element : pattern)
        write(writer, document, element);
    writer.finishOn(page);
    return page;
}
