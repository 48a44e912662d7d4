#pragma once

#include <services/PointerInput.h>

#include <optional>
#include <span>
#include <vector>

// The line that a hand drew, from the readings of its pointer. None of them is exact: a mouse counts whole pixels, and
// a pen trembles. So each moves to where the curve through its neighbours runs, but never further than it may be wrong:
// that makes arcs round and keeps corners, and it takes no time by which the ink would lag behind.
//
//     HandLine hand(press, scale);
//     draw(hand.add(moves));       // the part that will stay
//     drawForNow(hand.rest());     // from there to the pointer: the next readings may still move it a little
class HandLine {
public:
    // `scale` is the number of view units in a unit of the points, `pixelRatio` that of the screen's pixels in a view
    // unit.
    HandLine(const PointerInput& first, double scale, double pixelRatio);

    std::vector<PointerInput> add(std::span<const PointerInput> readings);
    std::vector<PointerInput> rest() const;

private:
    struct Node {
        PointerInput reading;
        Point2D place;
    };

    void append(const PointerInput& reading);
    void endNode();
    void smooth();
    std::size_t firstLoose() const;
    double step(std::size_t index) const { return (_nodes[index + 1].place - _nodes[index].place).length(); }
    std::optional<double> turn(std::size_t index) const;
    void addCurve(std::vector<PointerInput>& line, std::size_t from) const;

    double _scale;
    double _error; // of a reading
    double _slowStep; // readings that are nearer to each other make one node
    std::vector<Node> _nodes; // the last ones
    std::vector<Point2D> _gathered; // for the last node
    std::size_t _drawn = 0; // the node to which `add` has returned the line
};
