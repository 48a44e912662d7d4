#pragma once

#include <optional>
#include <vector>

namespace rudu {

// A colour as PDF writes it: three parts from 0 to 1.
struct Color {
    double red = 0;
    double green = 0;
    double blue = 0;

    // One component is a grey, three are this colour, four are printing inks; any other number is no colour.
    static std::optional<Color> fromComponents(const std::vector<double>& components);

    bool operator==(const Color&) const = default;
};

} // namespace rudu
