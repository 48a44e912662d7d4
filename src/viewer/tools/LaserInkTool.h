#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/ToolPathBase.h>

#include <QTimer>

class TrailLayer;

// Ink to point with: it vanishes when the hand is lifted, and never gets into the document.
class LaserInkTool : public ToolPathBase {
public:
    LaserInkTool(IAppContext& context, std::shared_ptr<Tool> tool);

    bool isWriting() const override { return true; }
    void cancel() override;

protected:
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override;
    void reset() override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;

private:
    using Beam = std::shared_ptr<TrailLayer>;

    void shorten();

    std::shared_ptr<Tool> _tool;
    std::vector<Beam> _beams;
    Beam _current; // is still being drawn, and stays whole
    QTimer _timer; // runs while there are beams
};
