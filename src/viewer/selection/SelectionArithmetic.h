#pragma once

#include <geometry/Line2D.h>

#include <optional>

// What may be done to the frame around a selection.
struct SelectionSettings {
    bool enableTranslation = true;
    bool enableRotation = true;
    // Shift, or the pen's barrel button, turns each of these two round for as long as it is held.
    bool useRotationSnapping = true;
    bool useUniformScaling = true;
    bool enableScaling = true;
    std::vector<Point2D> vertices; // of a line or a polygon, each to be dragged by itself
    bool allowIntersection = true; // whether a vertex may make the polygon cross itself
};

// One of the eight handles: −1 is the left or the upper side, 1 the right or the lower one, 0 the middle.
struct ScaleHandle {
    int x = 0;
    int y = 0;

    bool operator==(const ScaleHandle&) const = default;
};

// All below is in the frame's own coordinates, with y down.
namespace SelectionArithmetic {

constexpr double snapInterval = Angle::tao / 32; // 11.25°

Point2D pointOf(const Rectangle2D& frame, ScaleHandle handle);

// What becomes of the selection when a handle is dragged that far. The opposite side or corner stays where it is, and
// nothing gets smaller than `smallest`, unless it was.
Matrix2D scale(const Rectangle2D& frame, ScaleHandle handle, const Point2D& way, bool isUniform, double smallest);

// How far the selection turns when the pointer goes from one place to another. It stands at `startingAngle` already,
// and snaps to whole intervals of the sum.
Angle turn(const Point2D& center, const Point2D& from, const Point2D& to, Angle startingAngle, bool isSnapping);

// Whether one of the two sides that meet at the vertex crosses another side of the polygon.
bool isCrossing(const std::vector<Point2D>& polygon, std::size_t vertex);

} // namespace SelectionArithmetic
