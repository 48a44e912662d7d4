#pragma once

#include <geometry/IVectorElement2D.h>

// A shape that consists of vector elements. `draw` returns the elements, and does not paint anything.
class IVectorGraphic {
public:
    Rectangle2D bounds;
    Matrix2D matrix;

    virtual ~IVectorGraphic() = default;

    virtual std::vector<IVectorElement2D> draw() const = 0;
};
