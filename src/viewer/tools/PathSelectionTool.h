#pragma once

#include <viewer/tools/ToolPathBase.h>

#include <QTimer>

class TrailLayer;

// Selects the annotations that the path of the pointer crosses.
class PathSelectionTool : public ToolPathBase {
public:
    explicit PathSelectionTool(IAppContext& context);

protected:
    void start(const PointerInput& first) override;
    void apply(std::span<const PointerInput> inputs) override;
    void end() override { reset(); }
    void reset() override;

private:
    void shorten();

    std::shared_ptr<TrailLayer> _trail;
    Point2D _last;
    QTimer _timer;
};
