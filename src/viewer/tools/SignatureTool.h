#pragma once

#include <viewer/tools/RectangleSelectionTool.h>

class IModalService;

// Adds a handwritten signature, not a digital one, in the rectangle that the user drags.
class SignatureTool : public RectangleSelectionTool {
public:
    using RectangleSelectionTool::RectangleSelectionTool;

    struct Target {
        std::shared_ptr<ContextDoc> document;
        std::shared_ptr<DocumentViewerPage> page;
        Rectangle2D bounds;
        Outline outline; // marks the place while the user chooses; null for form fields, which are visible
    };
    // Lets the user choose a signature, and adds it at `target`.
    static Task<> sign(IAppContext& context, IModalService& modal, Target target);

private:
    void onBoundsCreated(const Outline& outline, const Rectangle2D& bounds) override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;
};
