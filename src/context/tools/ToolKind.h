#pragma once

#include <context/tools/ToolType.h>
#include <geometry/ColorComponents.h>

#include <span>

// Properties of a tool type. To add a type, extend `ToolType`, the table in `ToolKind.cpp`, the table of the radial
// menu (`RadialMenuTable.cpp`), and `ToolHandlerConverter.cpp`, which creates the tool's handler for a page.
struct ToolKind {
    enum Trait {
        SingleAction = 1, // runs once when chosen, and is never the current tool
        Unique = 2, // not added to the favorites twice
        TextReview = 4, // text markup, such as highlighting
        // Properties that the user can change
        Sized = 8,
        Translucent = 16,
        Coloured = 32,
    };

    ToolType type;
    int traits;
    // Default properties
    float opacity;
    float thickness;
    ColorComponents color;
    const char* text; // name in menus
    const char* icon; // name of the icon; empty if there is none
    const char* analyticsName;

    bool has(Trait trait) const { return traits & trait; }

    static std::span<const ToolKind> all();
    static const ToolKind* find(ToolType type); // null if there is no such type
    static bool has(ToolType type, Trait trait);
};
