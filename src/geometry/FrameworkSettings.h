#pragma once

#include <geometry/ICanvasService.h>

#include <memory>

// Provides the canvas service, which is implemented in a higher layer, to the geometry classes. Set it once at startup.
class FrameworkSettings {
public:
    static const ICanvasService& canvas();
    static void setCanvas(std::shared_ptr<const ICanvasService> canvas);
};
