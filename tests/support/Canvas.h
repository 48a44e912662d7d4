#pragma once

#include <drawing/CanvasService.h>
#include <geometry/FrameworkSettings.h>

// Texts and curves are measured as in the program, from then on. Once is enough for all tests of a program.
inline void installCanvas()
{
    [[maybe_unused]] static const bool isInstalled =
        (FrameworkSettings::setCanvas(std::make_shared<CanvasService>()), true);
}
