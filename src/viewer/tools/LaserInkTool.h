#pragma once

#include <context/tools/Tool.h>
#include <viewer/tools/ToolPathBase.h>

#include <QTimer>

class TrailLayer;

// Laser pointer: temporary ink that disappears after the stroke, and is never added to the document.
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
    Beam _current; // still being drawn, and not shortened until the stroke ends
    QTimer _timer; // shortens the beams of finished strokes step by step
};
