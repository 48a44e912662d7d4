#include <viewer/selection/TextSelectionGrips.h>

#include <document/TextSelector.h>
#include <drawing/Conversions.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/SelectionColors.h>
#include <viewer/tools/ToolTextBase.h>
#include <viewer/ViewerItems.h>

namespace {

constexpr double gripSize = 44; // device-independent pixels
constexpr double gripDistance = TextSelectionGrips::gripExtent / 2; // from the character to the center of the grip

// Drags a grip. The touch area is larger than the visible grip. Taps on a grip do not reach the text below. While a
// text tool is active, a grip ignores mouse and pen, because it covers text that the user may want to mark.
class GripGesture : public DragGesture {
public:
    GripGesture(const DocumentViewer& viewer, QQuickItem& grip, QQuickItem& page)
        : DragGesture(grip, page), _viewer(viewer), _grip(&grip)
    {
    }

    bool pointerPressed(const PointerSample& press) override
    {
        return isOnGrip(press) && DragGesture::pointerPressed(press);
    }
    bool tapped(const PointerSample& tap) override { return isOnGrip(tap); }
    bool doubleTapped(const PointerSample& tap) override { return isOnGrip(tap); }

private:
    bool isOnGrip(const PointerSample& sample) const
    {
        const bool isFinger = sample.type == PointerType::Touch;
        if (!isFinger && dynamic_cast<const ToolTextBase*>(_viewer.tool().get()))
            return false;
        const double middle = _grip->width() / 2;
        const double radius = isFinger ? middle : middle * 2 * gripDistance / gripSize;
        return sample.relativeTo(*_grip).point.distanceTo({middle, middle}) <= radius;
    }

    const DocumentViewer& _viewer;
    const QQuickItem* _grip;
};

} // namespace

struct TextSelectionGrips::Grip {
    std::unique_ptr<QQuickItem> item;
    std::unique_ptr<DragGesture> gesture;
    std::vector<Subscription> events;
    bool isStart = false; // drags the start of `_line`, not its end
};

TextSelectionGrips::TextSelectionGrips(
    DocumentViewer& viewer, std::shared_ptr<DocumentViewerPage> page, Selection selection)
    : _viewer(viewer), _page(std::move(page)), _selection(std::move(selection)),
      _layer(std::make_shared<TextSelectionLayer>(selectedTextColor))
{
    _page->attach(_layer, false);
    _layer->show(*_selection);
    for (const bool isFirst : {true, false})
        if (auto grip = makeGrip(isFirst))
            _grips.push_back(std::move(grip));
    place();
}

TextSelectionGrips::~TextSelectionGrips()
{
    _grips.clear();
    _page->detach(*_layer);
}

std::unique_ptr<TextSelectionGrips::Grip> TextSelectionGrips::makeGrip(bool isFirst)
{
    auto grip = std::make_unique<Grip>();
    grip->item = createItem(_viewer, "selection/TextGrip.qml");
    if (!grip->item)
        return nullptr;
    // The user may have selected the text backward.
    const Point2D start = _selection->correctedLine().point1;
    const auto& elements = _selection->elements();
    const bool isForward =
        start.distanceTo(elements.front()->caretStart()) <= start.distanceTo(elements.back()->caretEnd());
    grip->isStart = isFirst == isForward;
    grip->gesture = std::make_unique<GripGesture>(_viewer, *grip->item, *_page->container());
    grip->events.push_back(
        grip->gesture->dragStarted.subscribe([this](const auto&) { _line = _selection->correctedLine(); }));
    grip->events.push_back(grip->gesture->dragDelta.subscribe(
        [this, &grip = *grip](const DragGestureArgs& step) { drag(grip, step.delta()); }));
    const auto end = [this](const auto&) { reselect(); };
    grip->events.push_back(grip->gesture->dragCompleted.subscribe(end));
    grip->events.push_back(grip->gesture->dragCanceled.subscribe(end));
    return grip;
}

// Places the grips above the start of the first character and below the end of the last one. Below the first character,
// the grip would cover the start of the next line, where a finger often continues to select text.
void TextSelectionGrips::place()
{
    if (_grips.size() != 2)
        return;
    const double size = gripSize / _page->scale();
    const auto placeGrip = [&](const Grip& grip, const Point2D& nearEdge, const Point2D& farEdge) {
        const Point2D outward = (nearEdge - farEdge).normalized();
        const Point2D middle = nearEdge + outward * (gripDistance / _page->scale());
        const Matrix2D placement = _page->place(*grip.item, Rectangle2D::fromCenter(middle, size, size));
        grip.item->setProperty("end", toQt(farEdge.transform(_page->layoutMatrix() * placement.inverse())));
    };
    const TextQuad2D first = _selection->elements().front()->quad();
    const TextQuad2D last = _selection->elements().back()->quad();
    placeGrip(*_grips[0], first.point4, first.point1);
    placeGrip(*_grips[1], last.point2, last.point3);
}

void TextSelectionGrips::drag(const Grip& grip, const Point2D& offset)
{
    Point2D& end = grip.isStart ? _line.point1 : _line.point2;
    end = end + offset;
    const auto text = _selection->root();
    const Line2D line(clampToText(*text, _line.point1), clampToText(*text, _line.point2));
    auto selection = text->createSelection(line, TextElementType::Line, TextElementType::Character);
    if (selection.isEmpty())
        return; // at least one character stays selected
    _selection = std::make_shared<const TextSelectionArgs>(std::move(selection));
    _layer->show(*_selection);
    place();
}

// Deferred, because selecting replaces the grips while the gesture is still notifying its listeners.
void TextSelectionGrips::reselect()
{
    const auto select = [self = QPointer(this)] {
        if (self)
            self->_viewer.selectText(self->_selection);
    };
    QMetaObject::invokeMethod(&_viewer, select, Qt::QueuedConnection);
}
