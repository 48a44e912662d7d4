#pragma once

#include <context/documents/ContextDoc.h>
#include <context/settings/DoubleTapAction.h>
#include <document/PageDestination.h>
#include <document/TextSelectionArgs.h>
#include <framework/ObservableCollectionX.h>
#include <viewer/IDocumentHandler.h>
#include <viewer/layouts/IDocumentViewerLayout.h>
#include <viewer/RotationWheel.h>
#include <viewer/ViewerInput.h>

class DocumentCache;
class DocumentFormLayer;
class DocumentViewerSelectionHelper;
class IAppContext;
class IModalService;
class IPdfRasterizer;
class IPdfWidget;
class IStrokeGuide;

// One line for one property: its type, its name, its setter, its first value, and what is configured anew when it
// changes.
// clang-format off
#define VIEWER_PROPERTY(Type, name, setter, initial, ...)                                                              \
    Q_PROPERTY(Type name READ name WRITE setter NOTIFY name##Changed)                                                  \
public:                                                                                                                \
    Type name() const { return _##name; }                                                                              \
    void setter(Type value)                                                                                            \
    {                                                                                                                  \
        if (value == _##name)                                                                                          \
            return;                                                                                                    \
        _##name = value;                                                                                               \
        __VA_ARGS__;                                                                                                   \
        Q_EMIT name##Changed();                                                                                        \
    }                                                                                                                  \
    Q_SIGNAL void name##Changed();                                                                                     \
private:                                                                                                               \
    Type _##name = initial;
// clang-format on

// Shows one open document: lays out its pages, and has them scrolled, zoomed and drawn on.
//
// The display scale and the scroll offset count in pixels of the screen; the layout, the pages and the tools work in
// the layout scale. The display scale is the layout scale times `dpiScaleFactor`.
class DocumentViewer : public QQuickItem, public IDocumentView {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QVariant document READ documentToVariant WRITE setDocumentFromVariant NOTIFY documentChanged)

    // The place of the view.
    VIEWER_PROPERTY(
        Range<double>, scaleRange, setScaleRange, Range<double>(0.2, 10), configurePages(), configureLayout())
    Q_PROPERTY(double displayScale READ displayScale WRITE setDisplayScale NOTIFY displayScaleChanged)
    Q_PROPERTY(Point2D scrollOffset READ scrollOffset WRITE setScrollOffset NOTIFY scrollOffsetChanged)
    Q_PROPERTY(int currentPage READ currentPage WRITE setCurrentPage NOTIFY pageChanged)
    Q_PROPERTY(DocLayoutModes::DocLayoutMode docLayoutMode READ docLayoutMode WRITE setDocLayoutMode NOTIFY
            docLayoutModeChanged)
    Q_PROPERTY(PageFitModes::PageFitMode fitMode READ fitMode WRITE setFitMode NOTIFY fitModeChanged)
    // These two act on every write, also of an equal value.
    Q_PROPERTY(PageFitModes::PageFitMode triggerZoomToFitMode READ triggerZoomToFitMode WRITE setTriggerZoomToFitMode
            NOTIFY triggerZoomToFitModeChanged)
    Q_PROPERTY(PageDestination triggerPageNavigation READ triggerPageNavigation WRITE setTriggerPageNavigation NOTIFY
            triggerPageNavigationChanged)
    VIEWER_PROPERTY(int, intermediateThreshold, setIntermediateThreshold, 1, configureLayout())
    VIEWER_PROPERTY(int, disposalThreshold, setDisposalThreshold, 3, configureLayout())

    VIEWER_PROPERTY(double, margin, setMargin, 0, configureLayout()) // at the left, for what lies over it
    Q_PROPERTY(double coveredWidth READ coveredWidth WRITE setCoveredWidth NOTIFY coveredWidthChanged)

    // How the pages are drawn.
    VIEWER_PROPERTY(bool, isNightMode, setIsNightMode, false, configurePages())
    VIEWER_PROPERTY(bool, includeAnnotations, setIncludeAnnotations, true, configurePages())
    VIEWER_PROPERTY(bool, highlightForms, setHighlightForms, false, configurePages())
    VIEWER_PROPERTY(
        PageOverlayModes::PageOverlayMode, overlayMode, setOverlayMode, PageOverlayMode::None, configurePages())

    // Who acts on the document, and what is selected of it.
    Q_PROPERTY(std::shared_ptr<IDocumentHandler> tool READ tool WRITE setTool NOTIFY toolChanged)
    Q_PROPERTY(QObject* selector READ selector WRITE setSelector NOTIFY selectorChanged)
    Q_PROPERTY(ObservableCollectionBase* selectedAnnotations READ selectedAnnotations WRITE setSelectedAnnotations
            NOTIFY selectedAnnotationsChanged)
    Q_PROPERTY(
        ObservableCollectionBase* selectedText READ selectedText WRITE setSelectedText NOTIFY selectedTextChanged)

    // Where the selection stands in the viewer, with its handles. Empty while nobody sees it, and while it is being
    // changed.
    Q_PROPERTY(QRectF selectionArea READ selectionArea NOTIFY selectionAreaChanged)

    // Somebody draws: until that ends, whoever gives the viewer its place leaves it there.
    Q_PROPERTY(bool isDrawnOn READ isDrawnOn NOTIFY isDrawnOnChanged)

    // The user's settings.
    VIEWER_PROPERTY(bool, useTouchToAnnotate, setUseTouchToAnnotate, false)
    VIEWER_PROPERTY(bool, animatePageTransitions, setAnimatePageTransitions, true, configureLayout())
    VIEWER_PROPERTY(DoubleTapActions::DoubleTapAction, doubleTapAction, setDoubleTapAction, DoubleTapAction::Zoom)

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
    // The pages are there while the viewer is in a window and its document is ready.
    void load();

    double displayScale() const { return _displayScale; }
    // Whether the scale comes of fitting the page. A document that begins like this is fitted into the window it gets.
    bool isFitted() const { return _isFitted; }
    void setIsFitted(bool isFitted) { _isFitted = isFitted; }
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
    PageFitMode triggerZoomToFitMode() const { return _triggerZoomToFitMode; }
    void setTriggerZoomToFitMode(PageFitMode mode);
    const PageDestination& triggerPageNavigation() const { return _triggerPageNavigation; }
    void setTriggerPageNavigation(const PageDestination& destination);

    const std::shared_ptr<IDocumentHandler>& tool() const { return _tool; }
    void setTool(std::shared_ptr<IDocumentHandler> tool);
    // A pen, or a finger that may, writes wherever it comes down.
    bool isWriting(const PointerSample& sample) const;
    // An object that is an IDocumentHandler as well.
    QObject* selector() const { return _selector; }
    void setSelector(QObject* selector);
    SelectedAnnotations* selectedAnnotations() const { return _selectedAnnotations; }
    void setSelectedAnnotations(ObservableCollectionBase* selection);
    SelectedText* selectedText() const { return _selectedText; }
    void setSelectedText(ObservableCollectionBase* selection);

    // A panel lies over the left of the view. What is pointed out is shown beside it.
    double coveredWidth() const { return _coveredWidth; }
    void setCoveredWidth(double width);

    QRectF selectionArea() const;

    // In place of all that was selected.
    void selectText(std::shared_ptr<const TextSelectionArgs> selection);
    bool selectNone(); // false when nothing was selected
    // What was just selected, or put on the page, follows the pen; from now on, this writes there.
    void putDownSelection();

    // Lets a form field be filled in. False for one that cannot be.
    bool showFormElements(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget);
    void beginFormTap(); // call it before each tap
    void retractFormTap(); // undoes what the last tap has changed in a form
    // The keys go to the first field of the page in view. False for a page without any.
    bool enterForm();
    void hideAllForms();
    // Whoever types on a page is done: a pen is to reach what lies below.
    void clearPages();

    // Through it the user hears of what has failed.
    IAppContext* context() const { return _context; }
    void setContext(IAppContext* context) { _context = context; }
    // Shows the dialogs that tools ask with. Null: they ask nothing, and do nothing.
    IModalService* modal() const { return _modal; }
    void setModal(IModalService* modal) { _modal = modal; }
    // For a `catch`: logs the failure that is being handled, and tells the user what has become of his work.
    void tellFailure(const QString& consequence) const;

    // Draws the pages; without one they stay empty.
    void setRasterizer(std::shared_ptr<IPdfRasterizer> rasterizer);
    // The wheel device turns the pages while the viewer is shown.
    void setRadialService(std::shared_ptr<IRadialService> service) { _wheel.setService(std::move(service)); }
    // Null while none lies on the pages.
    std::shared_ptr<IStrokeGuide> guide() const { return _guide.lock(); }
    void setGuide(const std::shared_ptr<IStrokeGuide>& guide) { _guide = guide; }
    ViewerInput& input() { return _input; }

    // Null until a document is open and the viewer is shown.
    IDocumentViewerLayout* layout() const { return _layout.get(); }
    bool isDrawnOn() const { return _layout && _layout->isSuspended(); }
    // Nothing moves the pages under a pen: what would waits until the stroke has ended.
    void whenFree(std::function<void()> move);
    void navigateTo(int pageNumber, bool useAnimations);
    Q_INVOKABLE void pageUp();
    Q_INVOKABLE void pageDown();

    const std::vector<std::shared_ptr<DocumentViewerPage>>& pages() const { return _pages; }
    std::shared_ptr<DocumentViewerPage> getPage(int pageNumber) const; // null for a number without a page
    std::vector<std::shared_ptr<DocumentViewerPage>> getVisiblePages() const;
    std::shared_ptr<DocumentViewerPage> getPageFromCanvasPoint(const Point2D& canvasPoint) const;
    std::shared_ptr<DocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const;
    // Of those that can be seen.
    std::shared_ptr<DocumentViewerPage> getNearestPage(const Point2D& docViewPoint) const;
    Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const;
    Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const;

    Subscription createHighlight(quint32 pageNumber, const Rectangle2D& rectangle) override;
    void showRegion(quint32 pageNumber, const Rectangle2D& region) override;
    bool isInSight(quint32 pageNumber, const Rectangle2D& region) const override;
    // While the height changes, for what somebody types in: a keyboard on the screen takes room from the view. Who has
    // scrolled on stays where he reads.
    void keepInSight(quint32 pageNumber, const Rectangle2D& region);
    Task<> finishOpenEditors() override;
    Task<> storeOpenEditors() override;
    PageDestination place() const override;
    bool isInStroke() const override;
    bool breakOff() override;
    // Shows what is selected as large as it fits. False without a selection.
    bool zoomToSelection();

    Q_SIGNAL void documentChanged();
    Q_SIGNAL void displayScaleChanged(double displayScale);
    Q_SIGNAL void scrollOffsetChanged();
    Q_SIGNAL void pageChanged(int pageNumber);
    Q_SIGNAL void docLayoutModeChanged();
    Q_SIGNAL void fitModeChanged();
    Q_SIGNAL void triggerZoomToFitModeChanged();
    Q_SIGNAL void triggerPageNavigationChanged();
    Q_SIGNAL void toolChanged();
    Q_SIGNAL void selectorChanged();
    Q_SIGNAL void selectedAnnotationsChanged();
    Q_SIGNAL void selectedTextChanged();
    Q_SIGNAL void coveredWidthChanged();
    Q_SIGNAL void selectionAreaChanged();
    Q_SIGNAL void isDrawnOnChanged();

protected:
    void componentComplete() override;
    void geometryChange(const QRectF& now, const QRectF& old) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QVariant documentToVariant() const;
    void setDocumentFromVariant(const QVariant& document); // markup sets the rest, too

    void unload();
    void followDocument();
    void leaveDocument();
    void onLoadingStateChanged(DocLoadingState state);
    void changeDensity(double pixelRatio);
    void showDocument();
    void updateDocument();
    void stayOn(int page);
    void createPages();
    void prepare(std::shared_ptr<IPdfPage> page);
    std::shared_ptr<DocumentViewerPage> createPage(std::shared_ptr<IPdfPage> page);
    void createLayout();
    void dropLayout();
    void followSuspension();
    void endGestures();
    std::shared_ptr<DocumentViewerPage> pageDrawnOn() const;
    static std::unique_ptr<IDocumentViewerLayout> createLayoutOf(DocLayoutMode mode);

    // Hand the properties on to pages and layout.
    void configure(DocumentViewerPage& page) const;
    void configure(IDocumentViewerLayout& layout) const;
    void configurePages();
    void configureLayout();

    void followSelection();
    void takeViewport(const Rectangle2D& viewport, double scale);
    void takeRotation();

    std::shared_ptr<ContextDoc> _document;
    double _displayScale = 1;
    bool _isFitted = false;
    double _dpiScaleFactor = 1;
    Point2D _scrollOffset;
    double _coveredWidth = 0;
    int _currentPage = 0;
    int _readPage = 0; // that somebody went to or came from; the one at its left may count as the current one
    ReadOnlySet<int> _visiblePages;
    DocLayoutMode _docLayoutMode = DocLayoutMode::SingleContinuous;
    PageFitMode _fitMode = PageFitMode::FitWidth;
    PageFitMode _triggerZoomToFitMode = PageFitMode::FitHeight;
    PageDestination _triggerPageNavigation;

    std::shared_ptr<IDocumentHandler> _tool;
    std::shared_ptr<IDocumentHandler> _toolInStroke; // was replaced while somebody drew with it
    QPointer<QObject> _selector;
    QPointer<SelectedAnnotations> _selectedAnnotations;
    QPointer<SelectedText> _selectedText;
    std::unique_ptr<DocumentViewerSelectionHelper> _selection;
    std::unique_ptr<DocumentFormLayer> _forms;
    IAppContext* _context = nullptr;
    IModalService* _modal = nullptr;
    std::weak_ptr<IStrokeGuide> _guide;
    ViewerInput _input{*this};
    RotationWheel _wheel;
    Subscription _wheelTurned;

    bool _isLoaded = false;
    bool _isInternalChange = false; // the viewer takes over what its layout did
    std::vector<Subscription> _documentEvents;
    std::shared_ptr<IPdfRasterizer> _rasterizer;
    std::shared_ptr<DocumentCache> _cache;
    std::stop_source _preparation;
    std::vector<std::shared_ptr<DocumentViewerPage>> _pages;
    std::unique_ptr<IDocumentViewerLayout> _layout;
    std::vector<Subscription> _layoutEvents;
    std::vector<std::function<void()>> _waitingMoves;
};

#undef VIEWER_PROPERTY
