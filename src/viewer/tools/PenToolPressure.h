#pragma once

#include <drawing/HandLine.h>
#include <viewer/tools/PenToolBase.h>

class PenTool;

// The pen. Its line is as wide as it is pressed, from a quarter of its thickness up.
class PenToolPressure : public PenToolBase {
public:
    // A highlighter's ink multiplies with the page.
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
    std::optional<HandLine> _hand;
    PointerInput _first;
    std::shared_ptr<PenTool> _fingerPen;
};
