#pragma once

#include <toolkit/PointerGesture.h>

// Records the path of a pointer over an item. The tools that draw, erase and select are based on it.
class PathCapture : public PointerGesture {
public:
    // The samples are taken in the coordinates of the reference item.
    PathCapture(QQuickItem& target, QQuickItem& reference);
    // Begins a stroke with a pointer that is already pressed, for example in `PointerListener::pointerPressed`. Does
    // not emit `started`. All samples pass through the transformer, if there is one. Returns null if the pointer is not
    // pressed any more.
    static std::unique_ptr<PathCapture> start(QQuickItem& target, QQuickItem& reference, const PointerSample& pointer,
        std::shared_ptr<IInputTransformer> transformer = nullptr);
    ~PathCapture() override;

    // The path so far, from the press on. It is empty between strokes.
    const std::vector<PointerInput>& points() const { return _points; }
    // Discards the current stroke without an event.
    void reset();

    Event<const PointerInput&> started;
    Event<std::span<const PointerInput>> pointsAdded;
    // Emitted with the last sample. `points` still contains the whole path.
    Event<const PointerInput&> ended;
    // Emitted if the pointer is lost during a stroke. The receiver should undo a stroke that was drawn by a finger,
    // because that may have been the palm, unless `isInterrupted` is true.
    Event<> canceled;
    // Whether the stroke was canceled because the window was hidden or blocked by a dialog. The stroke then ends there,
    // but is kept.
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
