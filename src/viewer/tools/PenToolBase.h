#pragma once

#include <context/tools/Tool.h>
#include <drawing/BlobInk.h>
#include <viewer/pages/DocumentViewerBitmapLayer.h>
#include <viewer/tools/ToolPathBase.h>

// What both pens have in common: the ink that shows while a stroke is drawn, and the annotation that it becomes.
class PenToolBase : public ToolPathBase {
public:
    PenToolBase(IAppContext& context, std::shared_ptr<Tool> tool, bool isHighlightMode)
        : ToolPathBase(context), _tool(std::move(tool)), _isHighlightMode(isHighlightMode)
    {
    }

    bool isWriting() const override { return true; }

protected:
    // The drawing of a finished stroke. Without a thickness the path is an outline to fill.
    struct Ink {
        PathGeometry2D path;
        UFloat thickness;
        PathFigure2D centreLine;
        Rectangle2D bounds;
    };

    const std::shared_ptr<Tool>& tool() const { return _tool; }
    bool isHighlightMode() const { return _isHighlightMode; }

    // Begins a stroke with the tool's present colour, opacity and thickness.
    void activateSurface();
    // For what is painted while it is drawn. All of one width, until that is changed.
    BlobInk createInk() const;
    UFloat thickness() const { return _thickness; }
    using Stay = DocumentViewerBitmapLayer::Stay;
    void paint(const QPainterPath& outline, Stay stay = Stay::Always);
    void erase() { _surface->erase(); }
    // Nothing could be seen of the stroke.
    bool isBlank() const { return !_surface->bounds().hasDimensions(); }
    // Adds the stroke to the document. `makeInk` is called on the pool.
    void submit(std::function<Ink()> makeInk);

    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;
    void reset() override;

private:
    std::shared_ptr<Tool> _tool;
    bool _isHighlightMode;

    ColorComponents _color; // with the tool's opacity
    UFloat _thickness;
    std::shared_ptr<DocumentViewerBitmapLayer> _surface;
};
