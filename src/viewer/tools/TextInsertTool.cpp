#include <viewer/tools/TextInsertTool.h>

#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/FreeTextBox.h>
#include <viewer/tools/SelectionRectangleLayer.h>

void TextInsertTool::onBoundsCreated(const Outline& outline, const Rectangle2D& bounds)
{
    constexpr double smallestArea = 10;
    constexpr double reach = 10; // a hand that means a text may hit the gap between two letters
    outline->clear();
    if (bounds.area() >= smallestArea)
        return FreeTextBox::open(viewer(), page(), _tool, bounds);
    auto found = page()->content()->findTouched({bounds.center(), reach});
    std::erase_if(found, [](const auto& annotation) { return annotation->type() != PdfAnnotationType::FreeText; });
    select({found.begin(), found.end()});
}
