#pragma once

#include <toolkit/PointerGesture.h>

// Collects the path of one pointer over an item: what the drawing, erasing and selecting tools are made of.
class PathCapture : public PointerGesture {
public:
    // The samples are taken in the coordinates of the reference item.
    PathCapture(QQuickItem& target, QQuickItem& reference);
    // Takes over a pointer that is pressed already, as a listener does with the press that it is being offered. Every
    // sample passes the transformer, if there is one. Nothing when the pointer has gone.
    static std::unique_ptr<PathCapture> start(QQuickItem& target, QQuickItem& reference, const PointerSample& pointer,
        std::shared_ptr<IInputTransformer> transformer = nullptr);
    ~PathCapture() override;

    // The path so far, from the press on. It is empty between strokes.
    const std::vector<PointerInput>& points() const { return _points; }
    // Drops the stroke that is under way, without an event.
    void reset();

    Event<const PointerInput&> started;
    Event<std::span<const PointerInput>> pointsAdded;
    // With the last sample; `points` still has the whole path.
    Event<const PointerInput&> ended;
    // The pointer was lost in the middle of a stroke: undo what was drawn, unless it was interrupted.
    Event<> canceled;
    // By a dialog that took the window away: what was done until then was meant.
    bool isInterrupted() const { return _isInterrupted; }

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;

private:
    void begin(const PointerSample& press);
    PointerInput add(const PointerInput& input);

    std::vector<PointerInput> _points;
    bool _isInterrupted = false;
    std::shared_ptr<IInputTransformer> _transformer;
};
