#pragma once

#include <drawing/PointerInput.h>

#include <QQuickItem>

// An event of a mouse, a finger or a pen. `point` is in window coordinates, unless the sample comes from `relativeTo`.
// Mice and fingers have a pressure of 0.5. The id stays the same from the press to the release.
struct PointerSample : PointerInput {
    // The tip of a pen and a touch are the left button. Barrel buttons of a pen are the other buttons.
    Qt::MouseButtons buttons;
    Qt::KeyboardModifiers modifiers;
    // Whether the eraser end of the pen is used.
    bool isEraser = false;
    // For `pointerCanceled`: whether the pointer was lost because the window was hidden or blocked by a dialog. The
    // gesture is then finished, not undone.
    bool isInterrupted = false;
    // Time of the event on the clock of the display server, which is the same for all pointers. It counts from an
    // unspecified time, so it is only suitable for intervals.
    quint64 timestampMs = 0;

    static PointerSample from(const QMouseEvent& event);
    static PointerSample from(const QTabletEvent& event);
    static PointerSample from(const QTouchEvent& event, const QEventPoint& finger);

    bool isBarrelPressed() const { return type == PointerType::Pen && buttons & ~Qt::MouseButtons(Qt::LeftButton); }
    // Whether the user holds the pen's barrel button, or Shift while using a mouse, to draw straight lines and squares.
    bool isConstrained() const
    {
        return isBarrelPressed() || (type == PointerType::Mouse && modifiers & Qt::ShiftModifier);
    }
    PointerSample relativeTo(const QQuickItem& reference) const;
};

// Movement of two fingers, or of a touchpad gesture, since the last step. The content has to move from `previousCenter`
// to `center`, and to be scaled about `center`. Both are in window coordinates.
struct PinchStep {
    Point2D previousCenter;
    Point2D center;
    double scale = 1;
};
