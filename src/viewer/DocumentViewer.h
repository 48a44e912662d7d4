#pragma once

#include <context/documents/ContextDoc.h>
#include <context/settings/DoubleTapAction.h>
#include <document/PageDestination.h>
#include <document/TextSelectionArgs.h>
#include <framework/ObservableCollectionX.h>
#include <services/IRadialService.h>
#include <viewer/DocumentInput.h>
#include <viewer/IDocumentHandler.h>
#include <viewer/layouts/IDocumentViewerLayout.h>

#include <QPointer>
#include <set>

class DocumentCache;
class IPdfRasterizer;
class IStrokeGuide;

// Shows one open document: lays out its pages, scrolls and zooms them, and offers what the pointers do to the current
// tool first, then to the selector.
//
// The display scale and the scroll offset count in pixels of the screen; the layout, the pages and the tools work in
// the layout scale. The display scale is the layout scale times `dpiScaleFactor`.
class DocumentViewer : public QQuickItem, public IDocumentView, private PointerListener {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QVariant document READ documentToVariant WRITE setDocumentFromVariant NOTIFY documentChanged)
    Q_PROPERTY(Range<double> scaleRange READ scaleRange WRITE setScaleRange NOTIFY scaleRangeChanged)
    Q_PROPERTY(double displayScale READ displayScale WRITE setDisplayScale NOTIFY displayScaleChanged)
    Q_PROPERTY(Point2D scrollOffset READ scrollOffset WRITE setScrollOffset NOTIFY scrollOffsetChanged)
    Q_PROPERTY(int currentPage READ currentPage WRITE setCurrentPage NOTIFY pageChanged)
    Q_PROPERTY(DocLayoutMode docLayoutMode READ docLayoutMode WRITE setDocLayoutMode NOTIFY docLayoutModeChanged)
    Q_PROPERTY(PageFitMode fitMode READ fitMode WRITE setFitMode NOTIFY fitModeChanged)
    Q_PROPERTY(int intermediateThreshold READ intermediateThreshold WRITE setIntermediateThreshold NOTIFY
            intermediateThresholdChanged)
    Q_PROPERTY(int disposalThreshold READ disposalThreshold WRITE setDisposalThreshold NOTIFY disposalThresholdChanged)
    Q_PROPERTY(bool isNightMode READ isNightMode WRITE setIsNightMode NOTIFY isNightModeChanged)
    Q_PROPERTY(
        bool includeAnnotations READ includeAnnotations WRITE setIncludeAnnotations NOTIFY includeAnnotationsChanged)
    Q_PROPERTY(bool highlightForms READ highlightForms WRITE setHighlightForms NOTIFY highlightFormsChanged)
    Q_PROPERTY(PageOverlayMode overlayMode READ overlayMode WRITE setOverlayMode NOTIFY overlayModeChanged)
    Q_PROPERTY(std::shared_ptr<IDocumentHandler> tool READ tool WRITE setTool NOTIFY toolChanged)
    Q_PROPERTY(QObject* selector READ selector WRITE setSelector NOTIFY selectorChanged)
    Q_PROPERTY(ObservableCollectionBase* selectedAnnotations READ selectedAnnotations WRITE setSelectedAnnotations
            NOTIFY selectedAnnotationsChanged)
    Q_PROPERTY(
        ObservableCollectionBase* selectedText READ selectedText WRITE setSelectedText NOTIFY selectedTextChanged)
    // The user's settings.
    Q_PROPERTY(
        bool useTouchToAnnotate READ useTouchToAnnotate WRITE setUseTouchToAnnotate NOTIFY useTouchToAnnotateChanged)
    Q_PROPERTY(bool animatePageTransitions READ animatePageTransitions WRITE setAnimatePageTransitions NOTIFY
            animatePageTransitionsChanged)
    Q_PROPERTY(
        DoubleTapAction doubleTapAction READ doubleTapAction WRITE setDoubleTapAction NOTIFY doubleTapActionChanged)
    // These two act on every write, also of an equal value.
    Q_PROPERTY(PageFitMode triggerZoomToFitMode READ triggerZoomToFitMode WRITE setTriggerZoomToFitMode NOTIFY
            triggerZoomToFitModeChanged)
    Q_PROPERTY(PageDestination triggerPageNavigation READ triggerPageNavigation WRITE setTriggerPageNavigation NOTIFY
            triggerPageNavigationChanged)

public:
    using SelectedAnnotations = ObservableCollectionX<std::shared_ptr<IPdfElement>>;
    using SelectedText = ObservableCollectionX<std::shared_ptr<const TextSelectionArgs>>;

    // The gap between pages, in layout units.
    static constexpr double spacing = 5;

    explicit DocumentViewer(QQuickItem* parent = nullptr);
    ~DocumentViewer() override;

    const std::shared_ptr<ContextDoc>& document() const { return _document; }
    void setDocument(std::shared_ptr<ContextDoc> document);
    // To another tab: the caller sets its scale, offset and page next, one after the other. The document is shown when
    // all of them are its own.
    void switchTo(std::shared_ptr<ContextDoc> document);

    const Range<double>& scaleRange() const { return _scaleRange; }
    void setScaleRange(const Range<double>& range);
    double displayScale() const { return _displayScale; }
    void setDisplayScale(double scale);
    double dpiScaleFactor() const { return _dpiScaleFactor; }
    double layoutScale() const { return _displayScale / _dpiScaleFactor; }
    const Point2D& scrollOffset() const { return _scrollOffset; }
    void setScrollOffset(const Point2D& offset);
    // 1 is the first; 0 as long as none was shown.
    int currentPage() const { return _currentPage; }
    void setCurrentPage(int pageNumber);
    const ReadOnlySet<int>& visiblePages() const { return _visiblePages; }

    DocLayoutMode docLayoutMode() const { return _docLayoutMode; }
    void setDocLayoutMode(DocLayoutMode mode);
    PageFitMode fitMode() const { return _fitMode; }
    void setFitMode(PageFitMode mode);
    int intermediateThreshold() const { return _intermediateThreshold; }
    void setIntermediateThreshold(int pages);
    int disposalThreshold() const { return _disposalThreshold; }
    void setDisposalThreshold(int pages);

    bool isNightMode() const { return _isNightMode; }
    void setIsNightMode(bool isNightMode);
    bool includeAnnotations() const { return _includeAnnotations; }
    void setIncludeAnnotations(bool include);
    bool highlightForms() const { return _highlightForms; }
    void setHighlightForms(bool highlight);
    PageOverlayMode overlayMode() const { return _overlayMode; }
    void setOverlayMode(PageOverlayMode mode);

    const std::shared_ptr<IDocumentHandler>& tool() const { return _tool; }
    void setTool(std::shared_ptr<IDocumentHandler> tool);
    // An object that is an IDocumentHandler as well.
    QObject* selector() const { return _selector; }
    void setSelector(QObject* selector);

    SelectedAnnotations* selectedAnnotations() const { return _selectedAnnotations; }
    void setSelectedAnnotations(ObservableCollectionBase* selection);
    SelectedText* selectedText() const { return _selectedText; }
    void setSelectedText(ObservableCollectionBase* selection);

    bool useTouchToAnnotate() const { return _useTouchToAnnotate; }
    void setUseTouchToAnnotate(bool use);
    bool animatePageTransitions() const { return _animatePageTransitions; }
    void setAnimatePageTransitions(bool animate);
    DoubleTapAction doubleTapAction() const { return _doubleTapAction; }
    void setDoubleTapAction(DoubleTapAction action);

    // Draws the pages; without one they stay empty.
    void setRasterizer(std::shared_ptr<IPdfRasterizer> rasterizer);
    // The wheel device turns the pages while the viewer is shown.
    void setRadialService(std::shared_ptr<IRadialService> service);
    // Null while none lies on the pages.
    std::shared_ptr<IStrokeGuide> guide() const { return _guide.lock(); }
    void setGuide(const std::shared_ptr<IStrokeGuide>& guide) { _guide = guide; }

    PageFitMode triggerZoomToFitMode() const { return _triggerZoomToFitMode; }
    void setTriggerZoomToFitMode(PageFitMode mode);
    const PageDestination& triggerPageNavigation() const { return _triggerPageNavigation; }
    void setTriggerPageNavigation(const PageDestination& destination);

    // Null until a document is open and the viewer is shown.
    IDocumentViewerLayout* layout() const { return _layout.get(); }
    void navigateTo(int pageNumber, bool useAnimations);
    Q_INVOKABLE void pageUp();
    Q_INVOKABLE void pageDown();

    const std::vector<std::shared_ptr<DocumentViewerPage>>& pages() const { return _pages; }
    std::shared_ptr<DocumentViewerPage> getPage(int pageNumber) const; // null for a number without a page
    std::vector<std::shared_ptr<DocumentViewerPage>> getVisiblePages() const;
    std::shared_ptr<DocumentViewerPage> getPageFromCanvasPoint(const Point2D& canvasPoint) const;
    std::shared_ptr<DocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const;
    Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const;
    Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const;

    Subscription createHighlight(quint32 pageNumber, const Rectangle2D& rectangle) override;

    Q_SIGNAL void documentChanged();
    Q_SIGNAL void scaleRangeChanged();
    Q_SIGNAL void displayScaleChanged(double displayScale);
    Q_SIGNAL void scrollOffsetChanged();
    Q_SIGNAL void pageChanged(int pageNumber);
    Q_SIGNAL void docLayoutModeChanged();
    Q_SIGNAL void fitModeChanged();
    Q_SIGNAL void intermediateThresholdChanged();
    Q_SIGNAL void disposalThresholdChanged();
    Q_SIGNAL void isNightModeChanged();
    Q_SIGNAL void includeAnnotationsChanged();
    Q_SIGNAL void highlightFormsChanged();
    Q_SIGNAL void overlayModeChanged();
    Q_SIGNAL void toolChanged();
    Q_SIGNAL void selectorChanged();
    Q_SIGNAL void selectedAnnotationsChanged();
    Q_SIGNAL void selectedTextChanged();
    Q_SIGNAL void useTouchToAnnotateChanged();
    Q_SIGNAL void animatePageTransitionsChanged();
    Q_SIGNAL void doubleTapActionChanged();
    Q_SIGNAL void triggerZoomToFitModeChanged();
    Q_SIGNAL void triggerPageNavigationChanged();

protected:
    void componentComplete() override;
    void geometryChange(const QRectF& now, const QRectF& old) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    using Handling = bool (IDocumentHandler::*)(const DocumentInput&);

    QVariant documentToVariant() const;
    void setDocumentFromVariant(const QVariant& document); // markup sets the rest, too

    // The pages are there while the viewer is in a window and its document is ready.
    void load();
    void unload();
    void followDocument();
    void leaveDocument();
    void onLoadingStateChanged(DocLoadingState state);
    void showDocument();
    void updateDocument();
    void createPages();
    void prepare(std::shared_ptr<IPdfPage> page);
    std::shared_ptr<DocumentViewerPage> createPage(std::shared_ptr<IPdfPage> page);
    void createLayout();
    std::unique_ptr<IDocumentViewerLayout> createLayoutOf(DocLayoutMode mode) const;
    Range<double> layoutScaleRange() const;
    Point2D limit(const Point2D& offset) const;
    void takeViewport(const Rectangle2D& viewport, double scale);
    template <class F> void changeAppearance(F change);

    void addWheelItem();
    void removeWheelItem();
    void rotatePages(Angle rotation);

    bool pointerPressed(const PointerSample& press) override;
    void pointerMoved(std::span<const PointerSample> samples) override;
    void pointerReleased(const PointerSample& last) override;
    void pointerCanceled(const PointerSample& last) override;
    bool pinched(const PinchStep& step) override;
    bool tapped(const PointerSample& tap) override;
    bool doubleTapped(const PointerSample& tap) override;
    bool wheelTurned(const QWheelEvent& event) override;
    void pointerHovered(const PointerSample& sample) override;
    void moveByKey(QKeyEvent& event);
    bool offer(Handling process, const DocumentInput& input);
    Task<> zoomByDoubleTap(PointerSample tap);

    std::shared_ptr<ContextDoc> _document;
    Range<double> _scaleRange{0.2, 10};
    double _displayScale = 1;
    double _dpiScaleFactor = 1;
    Point2D _scrollOffset;
    int _currentPage = 0;
    ReadOnlySet<int> _visiblePages;
    DocLayoutMode _docLayoutMode = DocLayoutMode::SingleContinuous;
    PageFitMode _fitMode = PageFitMode::FitWidth;
    int _intermediateThreshold = 1;
    int _disposalThreshold = 3;
    bool _isNightMode = false;
    bool _includeAnnotations = true;
    bool _highlightForms = false;
    PageOverlayMode _overlayMode = PageOverlayMode::None;
    std::shared_ptr<IDocumentHandler> _tool;
    QPointer<QObject> _selector;
    QPointer<SelectedAnnotations> _selectedAnnotations;
    QPointer<SelectedText> _selectedText;
    PageFitMode _triggerZoomToFitMode = PageFitMode::FitHeight;
    PageDestination _triggerPageNavigation;

    bool _useTouchToAnnotate = false;
    bool _animatePageTransitions = true;
    DoubleTapAction _doubleTapAction = DoubleTapAction::Zoom;

    bool _isLoaded = false;
    bool _isInternalChange = false; // the viewer takes over what its layout did
    std::vector<Subscription> _documentEvents;
    std::shared_ptr<IPdfRasterizer> _rasterizer;
    std::shared_ptr<DocumentCache> _cache;
    std::stop_source _preparation;
    std::vector<std::shared_ptr<DocumentViewerPage>> _pages;
    std::unique_ptr<IDocumentViewerLayout> _layout;
    Subscription _layoutEvents;
    std::set<quint32> _scrollingPointers; // those that nobody else wanted
    quint32 _catcher = 0; // the finger that stopped the pages last

    std::weak_ptr<IStrokeGuide> _guide;
    std::shared_ptr<IRadialService> _radialService;
    std::shared_ptr<IRadialServiceItem> _wheelItem;
    std::array<Subscription, 2> _wheelEvents;
    Angle _rotation; // of the pages, by the wheel device
};
