#pragma once

#include <viewer/tools/PenToolBase.h>

// The pen for touch input. Draws lines of constant width, and smooths them at the end of the stroke if the setting
// `isInkSmoothing` is on.
class PenTool : public PenToolBase {
public:
    using PenToolBase::PenToolBase;

protected:
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override;

private:
    void repaint(std::span<const Point2D> points);

    std::vector<Point2D> _points;
    BlobInk _ink;
};
