#pragma once

#include <drawing/CanvasService.h>
#include <geometry/FrameworkSettings.h>

// Installs the canvas service of the program, so that text and curves have the same bounds as there. One call per
// process is enough.
inline void installCanvas()
{
    [[maybe_unused]] static const bool isInstalled =
        (FrameworkSettings::setCanvas(std::make_shared<CanvasService>()), true);
}
