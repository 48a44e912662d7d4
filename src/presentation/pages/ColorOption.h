#pragma once

#include <geometry/ColorComponents.h>

// One choice in a list of page colours.
struct ColorOption {
    enum class Type { Color = 0, CustomColor = 1, Camera = 2, Pattern = 3 };

    QString name;
    ColorComponents color; // of a pattern: how its choice is painted
    Type type = Type::Color;

    bool operator==(const ColorOption&) const = default;
};
