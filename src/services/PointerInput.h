#pragma once

#include <geometry/ClampedNumbers.h>
#include <geometry/Point2D.h>

enum class PointerType { Touch = 0, Pen = 1, Mouse = 2 };

// One sample of a pointer, in the coordinates of the element that captured it.
struct PointerInput {
    quint32 pointerId = 0;
    PointerType type = PointerType::Touch;
    Point2D point;
    ProportionF pressure = 0.5F;
};

// Reshapes pointer input while a path is captured, as a ruler bends a stroke.
class IInputTransformer {
public:
    virtual ~IInputTransformer() = default;

    virtual void start(const PointerInput& input) = 0;
    virtual void end() = 0;
    // Called for every sample, the first too; the answer takes the sample's place.
    virtual PointerInput transform(const PointerInput& input) = 0;
};
