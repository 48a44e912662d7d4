#pragma once

#include <geometry/ICanvasService.h>

#include <memory>

// The one thing that geometry needs from the rooms above it, set once while the program starts.
class FrameworkSettings {
public:
    static const ICanvasService& canvas();
    static void setCanvas(std::shared_ptr<const ICanvasService> canvas);
};
