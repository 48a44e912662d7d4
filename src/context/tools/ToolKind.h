#pragma once

#include <context/tools/ToolType.h>
#include <geometry/ColorComponents.h>

#include <span>

// What the program knows of one kind of tool. A new kind is a number in `ToolType`, a row of the table here and one in
// that of the round menu (`RadialMenuTable.cpp`), and what it does on a page (`ToolHandlerConverter.cpp`).
struct ToolKind {
    enum Trait {
        SingleAction = 1, // acts once, and is never the current tool
        Unique = 2, // one of it is enough among the favourites
        TextReview = 4, // marks text
        // What it draws with, and the user can change.
        Sized = 8,
        Translucent = 16,
        Coloured = 32,
    };

    ToolType type;
    int traits;
    // As the user first gets it.
    float opacity;
    float thickness;
    ColorComponents color;
    const char* text; // in menus
    const char* icon; // its name; empty when there is none
    const char* report; // in usage events, before the values that it draws with

    bool has(Trait trait) const { return traits & trait; }

    // In the order in which the user sees them.
    static std::span<const ToolKind> all();
    static const ToolKind* find(ToolType type); // null for a number without a tool
    static bool has(ToolType type, Trait trait);
};
