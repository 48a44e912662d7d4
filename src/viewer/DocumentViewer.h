#pragma once

#include <context/documents/ContextDoc.h>
#include <context/settings/DoubleTapAction.h>
#include <document/PageDestination.h>
#include <document/TextSelectionArgs.h>
#include <framework/ObservableCollection.h>
#include <viewer/IDocumentHandler.h>
#include <viewer/layouts/IDocumentViewerLayout.h>
#include <viewer/RotationDial.h>
#include <viewer/ViewerInput.h>

class DocumentCache;
class DocumentFormLayer;
class DocumentViewerSelectionHelper;
class IAppContext;
class IModalService;
class IPdfRasterizer;
class IPdfWidget;
class IStrokeGuide;

// Declares a property with its getter, setter and signal. The last arguments are the initial value, and the calls that
// apply a change.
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

// Shows an open document: arranges its pages, and handles scrolling, zooming and drawing.
//
// The display scale and the scroll offset are in device pixels. The layout, the pages and the tools use the layout
// scale, which is the display scale divided by `dpiScaleFactor`.
class DocumentViewer : public QQuickItem, public IDocumentView {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QVariant document READ documentToVariant WRITE setDocumentFromVariant NOTIFY documentChanged)

    // Zoom, position and layout.
    VIEWER_PROPERTY(
        Range<double>, scaleRange, setScaleRange, Range<double>(0.2, 10), configurePages(), configureLayout())
    Q_PROPERTY(double displayScale READ displayScale WRITE setDisplayScale NOTIFY displayScaleChanged)
    Q_PROPERTY(Point2D scrollOffset READ scrollOffset WRITE setScrollOffset NOTIFY scrollOffsetChanged)
    Q_PROPERTY(int currentPage READ currentPage WRITE setCurrentPage NOTIFY pageChanged)
    Q_PROPERTY(DocLayoutModes::DocLayoutMode docLayoutMode READ docLayoutMode WRITE setDocLayoutMode NOTIFY
            docLayoutModeChanged)
    Q_PROPERTY(PageFitModes::PageFitMode fitMode READ fitMode WRITE setFitMode NOTIFY fitModeChanged)
    // The next two properties take effect on every write, even if the value is the same.
    Q_PROPERTY(PageFitModes::PageFitMode triggerZoomToFitMode READ triggerZoomToFitMode WRITE setTriggerZoomToFitMode
            NOTIFY triggerZoomToFitModeChanged)
    Q_PROPERTY(PageDestination triggerPageNavigation READ triggerPageNavigation WRITE setTriggerPageNavigation NOTIFY
            triggerPageNavigationChanged)
    VIEWER_PROPERTY(int, intermediateThreshold, setIntermediateThreshold, 1, configureLayout())
    VIEWER_PROPERTY(int, disposalThreshold, setDisposalThreshold, 3, configureLayout())

    VIEWER_PROPERTY(double, margin, setMargin, 0, configureLayout()) // width of the menu that covers the left edge
    // Width of a panel that covers the left part of the view. `showRegion` scrolls the region out from under it.
    VIEWER_PROPERTY(double, coveredWidth, setCoveredWidth, 0, configureLayout())

    // How the pages are drawn.
    VIEWER_PROPERTY(bool, isNightMode, setIsNightMode, false, configurePages())
    VIEWER_PROPERTY(bool, includeAnnotations, setIncludeAnnotations, true, configurePages())
    VIEWER_PROPERTY(bool, highlightForms, setHighlightForms, false, configurePages())
    VIEWER_PROPERTY(
        PageOverlayModes::PageOverlayMode, overlayMode, setOverlayMode, PageOverlayMode::None, configurePages())

    // Tools and selection.
    Q_PROPERTY(std::shared_ptr<IDocumentHandler> tool READ tool WRITE setTool NOTIFY toolChanged)
    Q_PROPERTY(QObject* selector READ selector WRITE setSelector NOTIFY selectorChanged)
    Q_PROPERTY(ObservableCollectionBase* selectedAnnotations READ selectedAnnotations WRITE setSelectedAnnotations
            NOTIFY selectedAnnotationsChanged)
    Q_PROPERTY(
        ObservableCollectionBase* selectedText READ selectedText WRITE setSelectedText NOTIFY selectedTextChanged)

    // The area of the selection and its handles, in viewer coordinates. Empty if the selection is not visible, and
    // while the user moves or resizes it.
    Q_PROPERTY(QRectF selectionArea READ selectionArea NOTIFY selectionAreaChanged)

    // Whether the user is drawing. Until that ends, the viewer must not be moved or resized.
    Q_PROPERTY(bool isDrawing READ isDrawing NOTIFY isDrawingChanged)

    // The user's settings.
    VIEWER_PROPERTY(bool, useTouchToAnnotate, setUseTouchToAnnotate, false)
    VIEWER_PROPERTY(bool, animatePageTransitions, setAnimatePageTransitions, true, configureLayout())
    VIEWER_PROPERTY(DoubleTapActions::DoubleTapAction, doubleTapAction, setDoubleTapAction, DoubleTapAction::Zoom)

public:
    using SelectedAnnotations = ObservableCollection<std::shared_ptr<IPdfElement>>;
    using SelectedText = ObservableCollection<std::shared_ptr<const TextSelectionArgs>>;

    // The gap between pages, in layout units.
    static constexpr double spacing = 5;

    explicit DocumentViewer(QQuickItem* parent = nullptr);
    ~DocumentViewer() override;

    const std::shared_ptr<ContextDoc>& document() const { return _document; }
    void setDocument(std::shared_ptr<ContextDoc> document);
    // Switches to another document. Loads it in the next iteration of the event loop, so that the caller can set the
    // scale, the offset and the page first.
    void switchTo(std::shared_ptr<ContextDoc> document);
    // Starts to show the document, if the viewer is in a window. Further calls do nothing.
    void load();

    double displayScale() const { return _displayScale; }
    // Whether the current scale results from fitting the page. To restore a stored view, call `setIsFitted(true)`
    // before the document is shown. The page is then fitted again, because the window may have another size now.
    bool isFitted() const { return _isFitted; }
    void setIsFitted(bool isFitted) { _isFitted = isFitted; }
    void setDisplayScale(double scale);
    double dpiScaleFactor() const { return _dpiScaleFactor; }
    double layoutScale() const { return _displayScale / _dpiScaleFactor; }
    const Point2D& scrollOffset() const { return _scrollOffset; }
    void setScrollOffset(const Point2D& offset);
    // Page numbers start at 1. Returns 0 until a page was shown.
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
    // Whether this pointer, a pen or a finger, would write with the current tool.
    bool isWriting(const PointerSample& sample) const;
    // The object must also be an IDocumentHandler.
    QObject* selector() const { return _selector; }
    void setSelector(QObject* selector);
    SelectedAnnotations* selectedAnnotations() const { return _selectedAnnotations; }
    void setSelectedAnnotations(ObservableCollectionBase* selection);
    SelectedText* selectedText() const { return _selectedText; }
    void setSelectedText(ObservableCollectionBase* selection);

    QRectF selectionArea() const;

    // Replaces the whole selection. Null clears it.
    void selectText(std::shared_ptr<const TextSelectionArgs> selection);
    bool selectNone(); // false when nothing was selected
    // Lets a pen write on the selection. Before this call, the pen moves annotations that were just selected or pasted.
    void letPenWriteOnSelection();

    // Opens a form field for editing. Returns false if it cannot be filled in.
    bool showFormElements(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget);
    // Moves the focus to the first form field of the visible page. Returns false if there is none.
    bool enterForm();
    void hideAllForms();
    DocumentFormLayer& forms() const { return *_forms; }
    // Ends typing on the pages and closes form fields, so that a pen can write there.
    void endEditing();

    // Provides the user's settings, and notifies the user of failures.
    IAppContext* context() const { return _context; }
    void setContext(IAppContext* context) { _context = context; }
    // Shows the dialogs of tools. If it is null, tools that need a dialog do nothing.
    IModalService* modal() const { return _modal; }
    void setModal(IModalService* modal) { _modal = modal; }
    // Notifies the user of a failure. `consequence` says what happened to the user's work. In a `catch` block, also
    // logs the exception, and appends its text.
    void notifyFailure(const QString& consequence) const;

    // Sets the renderer of the pages. Without one, they stay blank.
    void setRasterizer(std::shared_ptr<IPdfRasterizer> rasterizer);
    // Sets the service of the rotary dial, which rotates the pages while the viewer is shown.
    void setRadialService(std::shared_ptr<IRadialService> service) { _dial.setService(std::move(service)); }
    // The drawing aid on the pages, such as a protractor. May be null.
    std::shared_ptr<IStrokeGuide> guide() const { return _guide.lock(); }
    void setGuide(const std::shared_ptr<IStrokeGuide>& guide) { _guide = guide; }
    ViewerInput& input() { return _input; }

    // Null until a document is open and the viewer is shown.
    IDocumentViewerLayout* layout() const { return _layout.get(); }
    bool isDrawing() const { return _layout && _layout->isSuspended(); }
    // Calls `move` now, or after the stroke if the user is drawing, so that the pages do not move under the pen.
    void runAfterStroke(std::function<void()> move);
    void navigateTo(int pageNumber, bool useAnimations);
    Q_INVOKABLE void pageUp();
    Q_INVOKABLE void pageDown();

    const std::vector<std::shared_ptr<DocumentViewerPage>>& pages() const { return _pages; }
    std::shared_ptr<DocumentViewerPage> getPage(int pageNumber) const; // null if there is no such page
    std::vector<std::shared_ptr<DocumentViewerPage>> getVisiblePages() const;
    std::shared_ptr<DocumentViewerPage> getPageFromCanvasPoint(const Point2D& canvasPoint) const;
    std::shared_ptr<DocumentViewerPage> getPageFromDocViewPoint(const Point2D& docViewPoint) const;
    // Searches the visible pages only.
    std::shared_ptr<DocumentViewerPage> getNearestPage(const Point2D& docViewPoint) const;
    Point2D transformDocViewPointToPagePoint(const Point2D& docViewPoint, int pageNumber) const;
    Point2D transformPagePointToDocViewPoint(const Point2D& pagePoint, int pageNumber) const;

    Subscription createHighlight(quint32 pageNumber, const Rectangle2D& rectangle) override;
    void showRegion(quint32 pageNumber, const Rectangle2D& region) override;
    bool isRegionVisible(quint32 pageNumber, const Rectangle2D& region) const override;
    Rectangle2D visiblePart(quint32 pageNumber) const override;
    // Scrolls so that the region where the user is typing stays visible. Call it when the height of the view changes,
    // for example because an on-screen keyboard opens. Does nothing if the region was not visible before.
    void keepRegionVisible(quint32 pageNumber, const Rectangle2D& region);
    Task<> finishOpenEditors() override;
    Task<> commitOpenEditors() override;
    PageDestination place() const override;
    bool isInStroke() const override;
    bool cancelInteraction() override;
    // Zooms to the selection. Returns false if nothing is selected.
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
    Q_SIGNAL void selectionAreaChanged();
    Q_SIGNAL void isDrawingChanged();

protected:
    void componentComplete() override;
    void geometryChange(const QRectF& now, const QRectF& old) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QVariant documentToVariant() const;
    void setDocumentFromVariant(const QVariant& document); // setter for QML; see `switchTo`

    void unload();
    void attachDocument();
    void detachDocument();
    void onLoadingStateChanged(DocLoadingState state);
    void changeDevicePixelRatio(double pixelRatio);
    void showDocument();
    void updateDocument();
    void makeCurrent(int page);
    void keepFitOn(int pageNumber);
    void createPages();
    void prepare(std::shared_ptr<IPdfPage> page);
    std::shared_ptr<DocumentViewerPage> createPage(std::shared_ptr<IPdfPage> page);
    void createLayout();
    void removeLayout();
    void onSuspensionChanged();
    void endGestures();
    std::shared_ptr<DocumentViewerPage> pageWithActiveLayer() const;
    static std::unique_ptr<IDocumentViewerLayout> createLayoutOf(DocLayoutMode mode);

    // Pass the properties to the pages and the layout.
    void configure(DocumentViewerPage& page) const;
    void configure(IDocumentViewerLayout& layout) const;
    void configurePages();
    void configureLayout();

    void createSelectionHelper();
    void onViewportChanged(const Rectangle2D& viewport, double scale);
    void applyRotation();

    std::shared_ptr<ContextDoc> _document;
    double _displayScale = 1;
    bool _isFitted = false;
    double _dpiScaleFactor = 1;
    Point2D _scrollOffset;
    int _currentPage = 0;
    // The page that the user asked for, or 0 once another page has become current. It is shown again after a change of
    // the layout mode. `_currentPage` does not suffice, because it is usually the left one of two facing pages.
    int _requestedPage = 0;
    ReadOnlySet<int> _visiblePages;
    DocLayoutMode _docLayoutMode = DocLayoutMode::SingleContinuous;
    PageFitMode _fitMode = PageFitMode::FitWidth;
    PageFitMode _triggerZoomToFitMode = PageFitMode::FitHeight;
    PageDestination _triggerPageNavigation;

    std::shared_ptr<IDocumentHandler> _tool;
    std::shared_ptr<IDocumentHandler> _toolInStroke; // tool that was replaced during a stroke
    QPointer<QObject> _selector;
    QPointer<SelectedAnnotations> _selectedAnnotations;
    QPointer<SelectedText> _selectedText;
    std::unique_ptr<DocumentViewerSelectionHelper> _selection;
    std::unique_ptr<DocumentFormLayer> _forms;
    IAppContext* _context = nullptr;
    IModalService* _modal = nullptr;
    std::weak_ptr<IStrokeGuide> _guide;
    ViewerInput _input{*this};
    RotationDial _dial;
    Subscription _dialEvents;

    bool _isLoaded = false;
    bool _isInternalChange = false; // setters are called with values from the layout, and must not change the layout
    std::vector<Subscription> _documentEvents;
    std::shared_ptr<IPdfRasterizer> _rasterizer;
    std::shared_ptr<DocumentCache> _cache;
    std::stop_source _preparation;
    std::vector<std::shared_ptr<DocumentViewerPage>> _pages;
    std::unique_ptr<IDocumentViewerLayout> _layout;
    std::vector<Subscription> _layoutEvents;
    std::vector<std::function<void()>> _pendingActions;
};

#undef VIEWER_PROPERTY
