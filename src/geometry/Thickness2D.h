#pragma once

// Margins on the four sides of an object.
struct Thickness2D {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;
};
