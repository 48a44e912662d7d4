#pragma once

#include <geometry/IVectorElement2D.h>

// A shape that lays itself out as vector elements. It draws nothing itself.
class IVectorGraphic {
public:
    Rectangle2D bounds;
    Matrix2D matrix;

    virtual ~IVectorGraphic() = default;

    virtual std::vector<IVectorElement2D> draw() const = 0;
};
