#include <viewer/tools/PenToolBase.h>

#include <document/DataShapes.h>
#include <drawing/Conversions.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/tools/EraserTool.h>

void PenToolBase::activateSurface()
{
    _color = _tool->colorWithOpacity();
    _thickness = _tool->thickness.value();
    _surface = page()->activateSurface(_color.opacity(), _isHighlightMode);
}

BlobInk PenToolBase::createInk() const
{
    constexpr double tolerance = 0.125; // pixels, at the largest scale
    constexpr double overlap = 2; // pixels
    BlobInk ink;
    ink.strokeThickness = _thickness;
    ink.enablePressure = false;
    ink.flatteningTolerance = static_cast<float>(tolerance / page()->scaleRange().max());
    ink.overlap = static_cast<float>(overlap / page()->scale());
    return ink;
}

void PenToolBase::paint(const QPainterPath& outline, Duration duration)
{
    const Rectangle2D region = toPortable(outline.controlPointRect());
    if (!region.hasDimensions())
        return;
    const QColor color = toQt(_color.withAlpha(255)); // the layer applies the opacity
    const auto fill = [&](QPainter& painter) { painter.fillPath(outline, color); };
    _surface->paint(region, fill, DocumentViewerBitmapLayer::Precision::High, duration);
}

void PenToolBase::submit(std::function<Ink()> makeInk)
{
    const auto record = std::make_shared<DataPath>();
    record->setPage(page()->page());
    record->setStrokeColor(_color);
    record->setStrokeThickness(_thickness);
    const auto blendMode = _isHighlightMode ? BlendMode2D::Multiply : BlendMode2D::Normal;
    addAnnotation(document(), std::exchange(_surface, nullptr), record->id(), [record, blendMode, makeInk] {
        const Ink ink = makeInk();
        const ColorComponents color = record->strokeColor();
        Path2D path = DataAppearance::createInk(ink.path, ink.thickness, color, ink.thickness > 0 ? 0 : color);
        path.blendMode = blendMode;
        PathGeometry2D centreLine(ink.centreLine);
        centreLine.fillRule = FillRule2D::Nonzero;
        record->setInkPaths(std::move(centreLine));
        record->setBounds(ink.bounds);
        record->setAppearance(std::make_shared<DataAppearance>(ink.bounds, std::move(path)));
        return record;
    }).forget();
}

void PenToolBase::onEraserCreated(EraserTool& eraser, bool isEraseAll)
{
    if (!isEraseAll)
        eraser.targetType = PdfAnnotationType::Path;
}

void PenToolBase::reset()
{
    if (const auto surface = std::exchange(_surface, nullptr))
        surface->clear();
}
