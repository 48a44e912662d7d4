#pragma once

#include <framework/ModalService.h>
#include <viewer/tools/ToolSingleLineBase.h>
#include <viewer/tools/ViewportVisual.h>

class DataViewport;
class DocumentViewerGraphicLayer;
class LineArrow;
class ViewportFormViewModel;

// Sets the scale of a page: the user drags along a distance and then enters its real length. While the tool is active,
// the pages show their current scales.
class CalibrationTool : public ToolSingleLineBase {
public:
    explicit CalibrationTool(IAppContext& context) : ToolSingleLineBase(context) { allowEraser = true; }

    void processVisiblePages(
        DocumentViewer& viewer, const std::vector<std::shared_ptr<DocumentViewerPage>>& pages) override;

private:
    void onDragStarted(const Point2D& start) override;
    void onDragUpdated(const Line2D& line, bool isConstrained) override;
    void onDragCompleted() override;
    void onDragCanceled() override;

    struct PendingCalibration {
        std::shared_ptr<ContextDoc> document;
        std::shared_ptr<IPdfPage> page;
        std::optional<Rectangle2D> detail; // region that is calibrated instead of the whole page
        std::shared_ptr<DocumentViewerGraphicLayer> layer; // shows the measured line until the dialog is closed
        std::shared_ptr<ViewportFormViewModel> form;
    };
    static Task<> calibrate(IAppContext& context, IModalService& modal, PendingCalibration calibration);

    struct ShownPage {
        std::weak_ptr<DocumentViewerPage> page;
        std::optional<Subscription> contentEvents;
        std::vector<std::unique_ptr<ViewportVisual>> regions;
    };
    static void showRegions(const DocumentViewer& viewer, ShownPage& shown);

    std::vector<std::unique_ptr<ShownPage>> _shownPages;
    std::shared_ptr<LineArrow> _line;
    std::shared_ptr<DocumentViewerGraphicLayer> _layer;
};
