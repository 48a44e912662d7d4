#pragma once

#include <framework/ModalService.h>
#include <viewer/tools/RegionMarks.h>
#include <viewer/tools/ToolSingleLineBase.h>

class DataViewport;
class DocumentViewerGraphicLayer;
class LineArrow;
class ViewportFormViewModel;

// Sets the scale of a page: the user drags along something whose length he knows, and then tells it. The scales that
// the pages have already are marked meanwhile.
class CalibrationTool : public ToolSingleLineBase {
public:
    explicit CalibrationTool(IAppContext& context) : ToolSingleLineBase(context) { allowEraser = true; }

    void processVisiblePages(
        DocumentViewer& viewer, const std::vector<std::shared_ptr<DocumentViewerPage>>& pages) override
    {
        _marks.show(viewer, pages);
    }

private:
    void onDragStarted(const Point2D& start) override;
    void onDragUpdated(const Line2D& line, bool isConstrained) override;
    void onDragCompleted() override;
    void onDragCanceled() override;

    struct Question {
        std::shared_ptr<ContextDoc> document;
        std::shared_ptr<IPdfPage> page;
        std::shared_ptr<DocumentViewerGraphicLayer> layer; // shows what was measured, until it is answered
        std::shared_ptr<ViewportFormViewModel> form;
    };
    static Task<> calibrate(IAppContext& context, IModalService& modal, Question question);

    RegionMarks _marks;
    std::shared_ptr<LineArrow> _line;
    std::shared_ptr<DocumentViewerGraphicLayer> _layer;
};
