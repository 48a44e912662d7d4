#pragma once

#include <geometry/Circle2D.h>
#include <geometry/PathGeometry2D.h>
#include <services/PointerInput.h>

#include <QPainterPath>

// The outline of one pen stroke whose width follows the pressure, built while it is drawn. Each sample is a circle,
// joined to the one before by their outer tangents. All paths are to be filled by the winding rule, which they carry.
//
//     painter.fillPath(ink.start(press), colour);      // each piece is drawn once, over the ones before it
//     painter.fillPath(ink.apply(moves), colour);
//     record.outline = toPortable(ink.end());
class BlobInk {
public:
    // The full width of the stroke. A change counts from the next sample on.
    UFloat strokeThickness;
    // The width follows the pressure, down to a quarter.
    bool enablePressure = true;
    // How far the outline may stray from the circles.
    UFloat flatteningTolerance = 0.025F;
    // How much of the line before each new piece repeats. Only a piece that crosses a whole pixel knows how much of it
    // is covered: with two pixels, and the darkest of all pieces for each, ink looks as if it was drawn at once.
    UFloat overlap = 0;
    // From the samples' coordinates to the outline's. The thickness is in those of the outline.
    Matrix2D transform;

    Circle2D createVertex(const PointerInput& input) const;

    // Begins a stroke and returns its first dot.
    QPainterPath start(const PointerInput& input);
    // Returns what the samples add to the stroke, which takes as long for the 10,000th as for the first. Empty without
    // samples.
    QPainterPath apply(std::span<const PointerInput> inputs);
    // What `apply` would return, without adding anything: for the end of a line that still moves.
    QPainterPath preview(std::span<const PointerInput> inputs) const;
    // Ends the stroke and returns its whole outline.
    QPainterPath end();

    bool isDrawing() const { return !_vertices.empty(); }
    // The line through the middle of the stroke; it stays until the next one begins.
    const PathFigure2D& polyline() const { return _polyline; }

private:
    std::size_t overlapStart() const;

    std::vector<Circle2D> _vertices;
    PathFigure2D _polyline;
};
