#pragma once

#include <optional>
#include <vector>

namespace rudu {

// An RGB color with components from 0 to 1.
struct Color {
    double red = 0;
    double green = 0;
    double blue = 0;

    // Converts one (gray), three (RGB) or four (CMYK) components. Returns nothing for any other number.
    static std::optional<Color> fromComponents(const std::vector<double>& components);

    bool operator==(const Color&) const = default;
};

} // namespace rudu
