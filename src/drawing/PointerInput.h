#pragma once

#include <geometry/ClampedNumbers.h>
#include <geometry/Point2D.h>

enum class PointerType { Touch = 0, Pen = 1, Mouse = 2 };

// A sample of a pointer, in the coordinates of the item or page on which the user draws.
struct PointerInput {
    quint32 pointerId = 0;
    PointerType type = PointerType::Touch;
    Point2D point;
    ProportionF pressure = 0.5F;
};

// Transforms pointer input while a path is captured, for example to snap it to a ruler.
class IInputTransformer {
public:
    virtual ~IInputTransformer() = default;

    virtual void start(const PointerInput& input) = 0;
    virtual void end() = 0;
    // Called for every sample, including the first. The result replaces the sample.
    virtual PointerInput transform(const PointerInput& input) = 0;
};
