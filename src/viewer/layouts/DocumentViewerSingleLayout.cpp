#include <viewer/layouts/DocumentViewerSingleLayout.h>

#include <framework/Collections.h>
#include <framework/Guard.h>
#include <viewer/layouts/DocumentViewerPageDummy.h>

namespace {

constexpr int screensAhead = 3; // screens that are prepared on each side

} // namespace

DocumentViewerSingleLayout::DocumentViewerSingleLayout(
    int pagesPerScreen, double spacing, bool isHorizontal, int skipCount)
    : _pagesPerScreen(pagesPerScreen), _spacing(spacing), _isHorizontal(isHorizontal), _skipCount(skipCount)
{
    Guard::isPositive(pagesPerScreen, "pagesPerScreen");
    Guard::isTrue(skipCount < pagesPerScreen,
        QStringLiteral("skipCount must be less than the number of pages per screen."), "skipCount");
    _flipEvents[0] = _flipView.selectionChanged.subscribe([this](int from, int to) { switchScreen(from, to); });
    _flipEvents[1] = _flipView.resized.subscribe([this] { fitScreens(false); });
}

bool DocumentViewerSingleLayout::stop()
{
    _flipView.finishTurn();
    return selected().stop();
}

void DocumentViewerSingleLayout::setScale(double scale)
{
    if (equalTo(scale, _scale, 0.001))
        return;
    _scale = scale;
    selected().setScale(scale);
}

void DocumentViewerSingleLayout::setScaleRange(const Range<double>& range)
{
    _scaleRange = range;
    for (const auto& screen : _screens)
        if (screen.layout)
            screen.layout->setScaleRange(range);
}

void DocumentViewerSingleLayout::setMargin(double width)
{
    _margin = width;
    for (const auto& screen : _screens)
        if (screen.layout)
            screen.layout->setMargin(width);
}

void DocumentViewerSingleLayout::setCoveredWidth(double width)
{
    _coveredWidth = width;
    for (const auto& screen : _screens)
        if (screen.layout)
            screen.layout->setCoveredWidth(width);
}

void DocumentViewerSingleLayout::setFitMode(PageFitMode mode)
{
    _fitMode = mode;
    fitScreens(true);
}

void DocumentViewerSingleLayout::apply(Pages pages, PageFitMode mode)
{
    _fitMode = mode;
    _screens.clear();
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const int position = positionOf(static_cast<int>(i) + 1);
        if (i == 0 || position == 1)
            _screens.emplace_back();
        Pages& screen = _screens.back().pages;
        while (static_cast<int>(screen.size()) < position - 1)
            screen.push_back(std::make_shared<DocumentViewerPageDummy>(*pages[i]));
        screen.push_back(pages[i]);
    }
    if (!_screens.empty())
        while (static_cast<int>(_screens.back().pages.size()) < _pagesPerScreen)
            _screens.back().pages.push_back(std::make_shared<DocumentViewerPageDummy>(*pages.back()));
    const int count = static_cast<int>(_screens.size());
    _flipView.setCount(count);
    if (count == 0)
        return;
    const int index = std::min(_flipView.selectedIndex(), count - 1);
    _flipView.select(index, false);
    showScreen(index);
}

void DocumentViewerSingleLayout::apply()
{
    for (const auto& screen : _screens)
        if (screen.layout) {
            screen.layout->rotation = rotation;
            screen.layout->apply();
        }
}

void DocumentViewerSingleLayout::update()
{
    for (const int offset : {0, 1, -1}) {
        const int index = _flipView.selectedIndex() + offset;
        if (index >= 0 && index < static_cast<int>(_screens.size()))
            layoutAt(index).update();
    }
}

void DocumentViewerSingleLayout::turnPages(int screens)
{
    const int last = static_cast<int>(_screens.size()) - 1;
    _flipView.select(std::clamp(_flipView.selectedIndex() + screens, 0, last), _flipView.animatesTurns());
}

void DocumentViewerSingleLayout::showPage(int pageNumber, bool useAnimations)
{
    if (isFitted())
        return goTo(pageNumber, _fitMode, useAnimations);
    const int index = screenIndexOf(pageNumber);
    const bool isSelected = index == _flipView.selectedIndex();
    _flipView.select(index, useAnimations && _flipView.animatesTurns());
    layoutAt(index).showPage(positionOf(pageNumber), useAnimations && isSelected);
}

void DocumentViewerSingleLayout::goTo(int pageNumber, PageFitMode mode, bool useAnimations)
{
    const int index = screenIndexOf(pageNumber);
    _flipView.select(index, useAnimations && _flipView.animatesTurns());
    layoutAt(index).goTo(1, mode, useAnimations);
    if (mode != _fitMode)
        setFitMode(mode);
}

void DocumentViewerSingleLayout::goTo(int pageNumber, const Rectangle2D& region, double padding, bool highlight)
{
    Guard::isValid(_flipView.window(), QStringLiteral("View is not loaded in the visual tree."));
    _flipView.select(screenIndexOf(pageNumber), _flipView.animatesTurns());
    layoutOf(pageNumber).goTo(positionOf(pageNumber), region, padding, highlight);
}

void DocumentViewerSingleLayout::goTo(int pageNumber, double scale, const Point2D& pagePoint, bool)
{
    const int index = screenIndexOf(pageNumber);
    const bool isSelected = index == _flipView.selectedIndex();
    _flipView.select(index, _flipView.animatesTurns());
    layoutAt(index).goTo(positionOf(pageNumber), scale, pagePoint, isSelected);
}

Point2D DocumentViewerSingleLayout::cornerOn(const IDocumentViewerPage& page) const
{
    return layoutOf(page.pageNumber()).cornerOn(page);
}

Point2D DocumentViewerSingleLayout::transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const
{
    return layoutOf(pageNumber).transformDocViewPointToPagePoint(docViewPoint, pageNumber);
}

Point2D DocumentViewerSingleLayout::transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const
{
    return layoutOf(pageNumber).transformPagePointToDocViewPoint(pagePoint, pageNumber);
}

std::shared_ptr<IDocumentViewerPage> DocumentViewerSingleLayout::getPageFromCanvasPoint(
    const Point2D& canvasPoint, bool isVisiblePagesOnly) const
{
    return selected().getPageFromCanvasPoint(canvasPoint, isVisiblePagesOnly);
}

std::shared_ptr<IDocumentViewerPage> DocumentViewerSingleLayout::getPageFromDocViewPoint(
    const Point2D& docViewPoint) const
{
    return selected().getPageFromDocViewPoint(docViewPoint);
}

DocumentViewerStackLayout& DocumentViewerSingleLayout::layoutAt(int screenIndex) const
{
    Guard::isBetween(screenIndex, 0, static_cast<int>(_screens.size()) - 1, "pageNumber");
    Screen& screen = _screens[screenIndex];
    if (!screen.layout) {
        screen.layout = std::make_unique<DocumentViewerStackLayout>(_spacing, false, _isHorizontal, true);
        screen.layout->setScaleRange(_scaleRange);
        screen.layout->setCoveredWidth(_coveredWidth);
        screen.layout->setMargin(_margin);
        screen.layout->rotation = rotation;
        screen.layout->apply(screen.pages, _fitMode);
        screen.layout->goTo(1, _fitMode, false);
        _flipView.place(screen.layout->scroller(), screenIndex);
    }
    return *screen.layout;
}

void DocumentViewerSingleLayout::showScreen(int index)
{
    for (int i = 0; i < static_cast<int>(_screens.size()); ++i)
        if (std::abs(i - index) > screensAhead)
            _screens[i].layout.reset();
    auto& screen = layoutAt(index);
    _selectedEvents[0] =
        screen.viewportChanged.subscribe([this, &screen](auto&, const Rectangle2D& viewport, double scale) {
            onViewportChanged(screen, viewport, scale);
        });
    _selectedEvents[1] = screen.suspensionChanged.subscribe([this] { suspensionChanged(); });
    _selectedEvents[2] = screen.drawn.subscribe([this] { drawn(); });
    fitScreens(true);
}

// Shows another screen. If the user has zoomed, keeps the scale and the horizontal position.
void DocumentViewerSingleLayout::switchScreen(int from, int to)
{
    const auto* const previous = from < static_cast<int>(_screens.size()) ? _screens[from].layout.get() : nullptr;
    const bool isZoomed = previous && previous->viewport().hasDimensions() && !previous->isFitted();
    const double scale = _scale;
    const double column = _viewport.minX();
    showScreen(to);
    if (isZoomed)
        layoutAt(to).continueAtTop(scale, column);
}

// Fits the pages of the screens near the selected one. Sets the offsets of these screens, so that their pages know
// their distance from the view.
void DocumentViewerSingleLayout::fitScreens(bool includeSelected)
{
    const int selectedIndex = _flipView.selectedIndex();
    for (const int index : oscillate(static_cast<int>(_screens.size()), selectedIndex)) {
        const int distance = index - selectedIndex;
        if (std::abs(distance) > screensAhead)
            break;
        if (distance != 0 || includeSelected)
            layoutAt(index).updateOffset(
                Rectangle2D::from(distance * _flipView.width(), 0, _flipView.width(), _flipView.height()), _fitMode,
                false);
    }
}

void DocumentViewerSingleLayout::onViewportChanged(
    DocumentViewerStackLayout& screen, const Rectangle2D& viewport, double scale)
{
    _viewport = viewport;
    _visiblePages = screen.visiblePages();
    _scale = scale;
    _currentPage = screen.currentPage();
    viewportChanged(*this, viewport, scale);
}
