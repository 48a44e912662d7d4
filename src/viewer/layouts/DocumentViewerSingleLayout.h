#pragma once

#include <viewer/layouts/DocumentViewerStackLayout.h>
#include <viewer/surface/ViewerFlipView.h>

// Shows one screen at a time: a page, or two side by side. Each screen has a child layout, which scrolls and zooms.
// Child layouts only exist for the screens near the selected one.
class DocumentViewerSingleLayout : public IDocumentViewerLayout {
public:
    // `skipCount` is the number of empty places before the first page.
    DocumentViewerSingleLayout(int pagesPerScreen, double spacing, bool isHorizontal, int skipCount);

    QQuickItem& view() override { return _flipView; }
    PointerListener& navigation() override { return _flipView; }
    bool stop() override;
    bool isSuspended() const override { return selected().isSuspended(); }
    Rectangle2D viewport() const override { return _viewport; }
    Rectangle2D extent() const override { return selected().extent(); }
    ReadOnlySet<int> visiblePages() const override { return _visiblePages; }
    int currentPage() const override { return _currentPage; }
    double scale() const override { return _scale; }
    void setScale(double scale) override;
    Range<double> scaleRange() const override { return _scaleRange; }
    void setScaleRange(const Range<double>& range) override;
    void setCoveredWidth(double width) override;
    void setMargin(double width) override;
    Point2D limit(const Point2D& scrollOffset) const override { return selected().limit(scrollOffset); }
    Point2D nextScreen(int direction) const override { return selected().nextScreen(direction); }
    PageFitMode fitMode() const override { return _fitMode; }
    void setFitMode(PageFitMode mode) override;
    bool isFitted() const override { return selected().isFitted(); }
    bool isTypedOn() const override { return selected().isTypedOn(); }
    void beginFitted() override { selected().beginFitted(); }

    void apply(Pages pages, PageFitMode mode) override;
    void apply() override;
    void update() override;
    void turnPages(int screens) override;
    void setAnimatesTurns(bool animates) override { _flipView.setAnimatesTurns(animates); }
    void showPage(int pageNumber, bool useAnimations) override;
    void goTo(int pageNumber, PageFitMode mode, bool useAnimations) override;
    void goTo(const Point2D& scrollOffset, bool useAnimations) override
    {
        selected().goTo(scrollOffset, useAnimations);
    }
    void goTo(int pageNumber, const Rectangle2D& region, double padding, bool highlight) override;
    void goTo(int pageNumber, double scale, const Point2D& pagePoint, bool useAnimations) override;
    Point2D cornerOn(const IDocumentViewerPage& page) const override;
    void processDoubleTap(const PointerSample& tap) override { selected().processDoubleTap(tap); }

    Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const override;
    Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const override;
    std::shared_ptr<IDocumentViewerPage> getPageFromCanvasPoint(
        const Point2D& canvasPoint, bool isVisiblePagesOnly) const override;
    std::shared_ptr<IDocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const override;

private:
    struct Screen {
        Pages pages;
        std::unique_ptr<DocumentViewerStackLayout> layout;
    };

    int screenIndexOf(int pageNumber) const { return (_skipCount - 1 + pageNumber) / _pagesPerScreen; }
    int positionOf(int pageNumber) const { return (pageNumber - 1 + _skipCount) % _pagesPerScreen + 1; }
    DocumentViewerStackLayout& layoutAt(int screenIndex) const;
    DocumentViewerStackLayout& layoutOf(int pageNumber) const { return layoutAt(screenIndexOf(pageNumber)); }
    DocumentViewerStackLayout& selected() const { return layoutAt(_flipView.selectedIndex()); }

    void switchScreen(int from, int to);
    void showScreen(int index);
    void fitScreens(bool includeSelected);
    void onViewportChanged(DocumentViewerStackLayout& screen, const Rectangle2D& viewport, double scale);

    const int _pagesPerScreen;
    const double _spacing;
    const bool _isHorizontal;
    const int _skipCount;

    mutable ViewerFlipView _flipView;
    mutable std::vector<Screen> _screens; // child layouts are created on demand
    std::array<Subscription, 2> _flipEvents;
    std::array<Subscription, 3> _selectedEvents; // events of the selected screen

    double _coveredWidth = 0;
    double _margin = 0;
    Rectangle2D _viewport;
    ReadOnlySet<int> _visiblePages;
    int _currentPage = 0;
    double _scale = 1;
    Range<double> _scaleRange{0.2, 10};
    PageFitMode _fitMode = PageFitMode::FitWidth;
};
