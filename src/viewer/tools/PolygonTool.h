#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/MeasuringScale.h>
#include <viewer/tools/ToolMultiLineBase.h>

class DocumentViewerVectorLayer;

// Draws a polygon from corner to corner, until the first one is pressed again.
class PolygonTool : public ToolMultiLineBase {
public:
    PolygonTool(IAppContext& context, std::shared_ptr<Tool> tool) : ToolMultiLineBase(context), _tool(std::move(tool))
    {
    }

    bool isSimple = false; // its sides may not cross
    bool useMeasurement = false; // it tells its area

    void setScale(double scale) override;

private:
    void onStarted(const std::shared_ptr<ContextDoc>& document, const std::shared_ptr<DocumentViewerPage>& page,
        const Point2D& start) override;
    void onPointAdded(const Point2D& point) override;
    void onHovering(const Point2D& point) override;
    void onCancel() override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;

    double reach() const; // of a corner, for the hand
    bool isClosedBy(const Point2D& point) const;
    bool isRefused(const Point2D& point) const;
    void draw();
    void drawCorners();
    void submit();
    void letGo();

    std::shared_ptr<Tool> _tool;
    double _zoom = 1;
    MeasuringScale _scale;
    std::vector<Point2D> _vertices;
    std::optional<Point2D> _next; // where the pointer hovers
    std::shared_ptr<DocumentViewerVectorLayer> _preview;
    std::shared_ptr<DocumentViewerVectorLayer> _corners;
    std::vector<Subscription> _toolChanges;
};
