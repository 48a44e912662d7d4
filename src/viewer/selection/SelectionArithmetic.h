#pragma once

#include <geometry/Line2D.h>

#include <optional>

// What the user can do with the frame around a selection.
struct SelectionSettings {
    bool enableTranslation = true;
    bool enableRotation = true;
    // The next two settings are inverted while Shift or the barrel button of a pen is held.
    bool useRotationSnapping = true;
    bool useUniformScaling = true;
    bool enableScaling = true;
    std::vector<Point2D> vertices; // draggable vertices of a line or polygon
    bool allowIntersection = true; // whether dragging a vertex may make sides of the polygon cross
};

// One of the eight handles: −1 is the left or the upper side, 1 the right or the lower one, 0 the middle.
struct ScaleHandle {
    int x = 0;
    int y = 0;

    bool operator==(const ScaleHandle&) const = default;
};

// All coordinates are relative to the frame, and y points down.
namespace SelectionArithmetic {

constexpr double snapInterval = Angle::tao / 32; // 11.25°

Point2D pointOf(const Rectangle2D& frame, ScaleHandle handle);

// Returns the transformation of the selection when a handle is dragged by `offset`. The opposite side or corner stays
// in place. The result is at least `smallest` wide and high, unless the frame was already smaller.
Matrix2D scale(const Rectangle2D& frame, ScaleHandle handle, const Point2D& offset, bool isUniform, double smallest);

// Returns the rotation of the selection when its handle is dragged from one point to another. `startingAngle` is the
// rotation before the drag. Snapping applies to the sum of both angles.
Angle rotate(const Point2D& center, const Point2D& from, const Point2D& to, Angle startingAngle, bool isSnapping);

// Whether one of the two sides that meet at the vertex crosses another side of the polygon.
bool isCrossing(const std::vector<Point2D>& polygon, std::size_t vertex);

} // namespace SelectionArithmetic
