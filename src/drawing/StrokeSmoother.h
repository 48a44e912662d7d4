#pragma once

#include <drawing/PointerInput.h>

#include <optional>
#include <span>
#include <vector>

// Smooths pointer input without adding latency. Mouse positions are rounded to pixels, and a hand holding a pen
// trembles. Each sample moves towards the curve through its neighbors, but never by more than its measurement error.
// This makes arcs round and preserves corners.
//
//     StrokeSmoother smoother(press, scale, pixelRatio);
//     draw(smoother.add(moves));                     // part of the line that no longer changes
//     drawTemporarily(smoother.provisionalEnd());    // rest of the line, up to the pointer
class StrokeSmoother {
public:
    // `scale`: view units per unit of the input points. `pixelRatio`: device pixels per view unit.
    StrokeSmoother(const PointerInput& first, double scale, double pixelRatio);

    std::vector<PointerInput> add(std::span<const PointerInput> samples);
    std::vector<PointerInput> provisionalEnd() const;

private:
    struct Node {
        PointerInput sample;
        Point2D position;
    };

    void append(const PointerInput& sample);
    void endNode();
    void smooth();
    std::size_t firstUnsettled() const;
    double step(std::size_t index) const { return (_nodes[index + 1].position - _nodes[index].position).length(); }
    std::optional<double> bend(std::size_t index) const;
    void addCurve(std::vector<PointerInput>& line, std::size_t from) const;

    double _scale;
    double _error; // measurement error of a sample, in view units
    double _slowStep; // samples closer together than this are merged into one node
    std::vector<Node> _nodes; // latest nodes of the line; `add` removes those that it no longer needs
    std::vector<Point2D> _mergedPoints; // samples merged into the last node
    std::size_t _finished = 0; // index in `_nodes`; `add` has returned the line up to this node
};
