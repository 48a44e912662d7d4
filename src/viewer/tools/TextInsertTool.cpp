#include <viewer/tools/TextInsertTool.h>

#include <geometry/ICanvasService.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/FreeTextBox.h>
#include <viewer/tools/SelectionRectangleLayer.h>

void TextInsertTool::onDragStarted(const Point2D& start)
{
    _isEndingText = !viewer().document()->openEditors.isEmpty();
    RectangleSelectionTool::onDragStarted(start);
}

void TextInsertTool::onBoundsCreated(const Outline& outline, const Rectangle2D& bounds)
{
    constexpr double radius = 10; // a tap on a text may hit the gap between two characters
    const double fontSize = _tool->thickness.value();
    outline->clear();
    if (bounds.width() >= fontSize || bounds.height() >= fontSize)
        return FreeTextBox::open(viewer(), page(), _tool, bounds);
    auto found = page()->content()->findTouched({bounds.center(), radius});
    std::erase_if(found, [](const auto& annotation) { return annotation->type() != PdfAnnotationType::FreeText; });
    if (found.empty() && !_isEndingText)
        FreeTextBox::open(viewer(), page(), _tool, lineAt(bounds.center()));
    else
        select({found.begin(), found.end()});
}

// Returns the bounds of a line of text that starts at this point. On the screen, the line extends to the right, even if
// the page has a `/Rotate` entry. It ends at the edge of the page.
Rectangle2D TextInsertTool::lineAt(const Point2D& start) const
{
    const double fontSize = _tool->thickness.value();
    const double length = std::max(250.0, 20 * fontSize); // otherwise words in large sizes would not fit
    const double height = ICanvasService::lineHeight * fontSize;
    const Matrix2D toPage = Matrix2D::createRotation(-Angle(page()->page()->rotation()));
    const Line2D diagonal(
        start + Point2D(0, height / 2).transform(toPage), start + Point2D(length, -height / 2).transform(toPage));
    return diagonal.toRectangle().intersect(page()->cropBounds());
}
