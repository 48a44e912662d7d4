#pragma once

#include <geometry/ColorComponents.h>

// An option in a list of page colors.
struct ColorOption {
    enum class Type { Color = 0, CustomColor = 1, Camera = 2, Pattern = 3 };

    QString name;
    ColorComponents color; // for a pattern, the color that stands for it in the list
    Type type = Type::Color;

    bool operator==(const ColorOption&) const = default;
};
