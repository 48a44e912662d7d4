#pragma once

#include <drawing/CanvasService.h>
#include <geometry/FrameworkSettings.h>

// Makes elements measure text and curves as in the program. One call per process is enough.
inline void installCanvas()
{
    [[maybe_unused]] static const bool isInstalled =
        (FrameworkSettings::setCanvas(std::make_shared<CanvasService>()), true);
}
