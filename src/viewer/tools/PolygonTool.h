#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/MeasuringScale.h>
#include <viewer/tools/ToolMultiLineBase.h>

class DocumentViewerVectorLayer;

// Draws a polygon corner by corner. Clicking the first corner again closes it.
class PolygonTool : public ToolMultiLineBase {
public:
    PolygonTool(IAppContext& context, std::shared_ptr<Tool> tool) : ToolMultiLineBase(context), _tool(std::move(tool))
    {
    }

    bool isSimple = false; // reject corners that would make sides cross
    bool useMeasurement = false; // label the polygon with its area

    void setScale(double scale) override;

private:
    void onStarted(const std::shared_ptr<ContextDoc>& document, const std::shared_ptr<DocumentViewerPage>& page,
        const Point2D& start) override;
    void onPointAdded(const Point2D& point) override;
    void onHovering(const Point2D& point) override;
    void onCancel() override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;

    double handleRadius() const; // radius of the first corner's handle, in page units
    bool hitsFirstCorner(const Point2D& point) const;
    bool wouldCross(const Point2D& point) const;
    void draw();
    void drawCorners();
    void submit();
    void resetShape();

    std::shared_ptr<Tool> _tool;
    double _zoom = 1;
    MeasuringScale _scale;
    std::vector<Point2D> _vertices;
    std::optional<Point2D> _next; // next corner, at the position of the hovering pointer
    std::shared_ptr<DocumentViewerVectorLayer> _preview;
    std::shared_ptr<DocumentViewerVectorLayer> _corners;
    std::vector<Subscription> _toolChanges;
};
