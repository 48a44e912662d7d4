#pragma once

#include <viewer/tools/PenToolBase.h>

// The pen as fingers use it: a line of one width, which is made smooth when it is finished.
class PenTool : public PenToolBase {
public:
    using PenToolBase::PenToolBase;

protected:
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override;

private:
    void paintAnew(std::span<const Point2D> points);

    std::vector<Point2D> _points;
    BlobInk _ink;
};
