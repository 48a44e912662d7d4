#pragma once

// The margins around something, side by side.
struct Thickness2D {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;
};
