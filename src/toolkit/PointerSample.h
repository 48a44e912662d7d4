#pragma once

#include <services/PointerInput.h>

#include <QQuickItem>

// One reading of a mouse, a finger or a pen. Its point is in the window's coordinates until `relativeTo` maps it.
// Mice and fingers have a pressure of 0.5. The id stays the same from the press to the release.
struct PointerSample : PointerInput {
    // The tip of a pen and the touch of a finger are the left button, the buttons on a pen's barrel the others.
    Qt::MouseButtons buttons;
    Qt::KeyboardModifiers modifiers;
    // The pen is held upside down.
    bool isEraser = false;
    // The last reading before a dialog took the window away: what was done until then was meant.
    bool isInterrupted = false;
    // Counts from an unknown moment: good for intervals between samples of one pointer.
    quint64 timestampMs = 0;

    static PointerSample from(const QMouseEvent& event);
    static PointerSample from(const QTabletEvent& event);
    static PointerSample from(const QTouchEvent& event, const QEventPoint& finger);

    bool isBarrelPressed() const { return type == PointerType::Pen && buttons & ~Qt::MouseButtons(Qt::LeftButton); }
    // The barrel button, or Shift, asks for straight lines and squares.
    bool isConstrained() const
    {
        return isBarrelPressed() || (type == PointerType::Mouse && modifiers & Qt::ShiftModifier);
    }
    PointerSample relativeTo(const QQuickItem& reference) const;
};

// What two fingers (or a touchpad) did since the last step: carry the point that lies under `previousCenter` to
// `center`, and scale about it. Both are in the window's coordinates.
struct PinchStep {
    Point2D previousCenter;
    Point2D center;
    double scale = 1;
};
