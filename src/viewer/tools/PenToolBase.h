#pragma once

#include <context/tools/Tool.h>
#include <drawing/BlobInk.h>
#include <viewer/pages/DocumentViewerBitmapLayer.h>
#include <viewer/tools/ToolPathBase.h>

// Base class of `PenTool` and `PenToolPressure`: shows the ink while a stroke is drawn, and adds the finished stroke as
// an annotation.
class PenToolBase : public ToolPathBase {
public:
    PenToolBase(IAppContext& context, std::shared_ptr<Tool> tool, bool isHighlightMode)
        : ToolPathBase(context), _tool(std::move(tool)), _isHighlightMode(isHighlightMode)
    {
    }

    bool isWriting() const override { return true; }

protected:
    // A finished stroke. If `thickness` is 0, `path` is an outline to fill, otherwise a line to stroke.
    struct Ink {
        PathGeometry2D path;
        UFloat thickness;
        PathFigure2D centreLine;
        Rectangle2D bounds;
    };

    const std::shared_ptr<Tool>& tool() const { return _tool; }
    bool isHighlightMode() const { return _isHighlightMode; }

    // Starts a stroke with the current color, opacity and thickness of the tool.
    void activateSurface();
    // Creates the outline builder for the current stroke, with pressure disabled.
    BlobInk createInk() const;
    UFloat thickness() const { return _thickness; }
    using Duration = DocumentViewerBitmapLayer::Duration;
    void paint(const QPainterPath& outline, Duration duration = Duration::Permanent);
    void erase() { _surface->erase(); }
    // Whether nothing of the stroke is visible, for example because it is outside of the page.
    bool isBlank() const { return !_surface->bounds().hasDimensions(); }
    // Adds the stroke to the document. `makeInk` runs on the thread pool.
    void submit(std::function<Ink()> makeInk);

    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;
    void reset() override;

private:
    std::shared_ptr<Tool> _tool;
    bool _isHighlightMode;

    ColorComponents _color; // including the opacity of the tool
    UFloat _thickness;
    std::shared_ptr<DocumentViewerBitmapLayer> _surface;
};
