#pragma once

#include <viewer/tools/RectangleSelectionTool.h>

class IModalService;

// Puts a signature into the rectangle that is dragged.
class SignatureTool : public RectangleSelectionTool {
public:
    using RectangleSelectionTool::RectangleSelectionTool;

    struct Place {
        std::shared_ptr<ContextDoc> document;
        std::shared_ptr<DocumentViewerPage> page;
        Rectangle2D bounds;
        Outline outline; // shows it until a signature is chosen; null where there is something to be seen already
    };
    // Has the user choose a signature for that place.
    static Task<> sign(IAppContext& context, IModalService& modal, Place place);

private:
    void onBoundsCreated(const Outline& outline, const Rectangle2D& bounds) override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;
};
