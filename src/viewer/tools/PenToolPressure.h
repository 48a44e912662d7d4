#pragma once

#include <drawing/StrokeSmoother.h>
#include <viewer/tools/PenToolBase.h>

class PenTool;

// The pen. The width of its strokes follows the pressure, down to a quarter of the thickness. Strokes of fingers are
// drawn by `PenTool`.
class PenToolPressure : public PenToolBase {
public:
    // In highlight mode, the ink has the blend mode Multiply. Only tests use it: the wide yellow pen (`ToolType::Pen2`)
    // has normal, translucent ink.
    PenToolPressure(IAppContext& context, std::shared_ptr<Tool> tool, bool isHighlightMode = false);

protected:
    std::shared_ptr<ToolBase> determineHandler(const DocumentInput& press) override;
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;

private:
    bool isDot() const;

    std::shared_ptr<BlobInk> _ink;
    std::optional<StrokeSmoother> _smoother;
    PointerInput _first;
    std::shared_ptr<PenTool> _fingerPen;
};
