#pragma once

namespace rudu {

// A colour as PDF writes it: three parts from 0 to 1.
struct Color {
    double red = 0;
    double green = 0;
    double blue = 0;

    bool operator==(const Color&) const = default;
};

} // namespace rudu
