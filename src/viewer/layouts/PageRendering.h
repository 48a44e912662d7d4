#pragma once

#include <framework/Event.h>
#include <framework/Task.h>
#include <geometry/Rectangle2D.h>
#include <viewer/pages/IDocumentViewerPage.h>

class QQuickItem;

// Schedules the rendering of the pages near a view: first the visible parts, then the surroundings, and last the
// low-resolution images of whole pages.
class PageRendering {
public:
    using Pages = std::vector<std::shared_ptr<IDocumentViewerPage>>;

    struct View {
        Pages pages; // pages that are not out of range
        Rectangle2D viewport;
        double scale = 1;
        int currentPage = 0;
        int rings = 0; // number of rings around the view that are drawn ahead
    };

    // Makes the canvas transparent until there is something to show.
    explicit PageRendering(QQuickItem& canvas);
    ~PageRendering();

    Event<> drawn; // all visible parts of the pages are drawn

    void setView(View view) { _view = std::move(view); }
    // Starts to render after a pause. If the view changes during the pause, renders the new one. Does nothing if such a
    // pause is already running.
    void start(std::chrono::milliseconds pause);
    void startNow();
    void stop() { _pass.request_stop(); }
    // Fades in the canvas after a short time, even if nothing is drawn yet. Pages that take longer are white at first.
    void fadeInSoon();

private:
    Task<> run(std::chrono::milliseconds pause);
    std::vector<Task<>> renderVisible() const;
    std::vector<Task<>> renderAhead() const;
    Pages pagesOutward() const;
    void fadeIn(std::chrono::milliseconds duration);
    Task<> fadeInLater();

    QQuickItem& _canvas;
    View _view;
    Rectangle2D _renderedViewport; // visible area when the rendering was last started
    bool _isStarting = false;
    bool _isShown = false;
    std::stop_source _pass;
    std::stop_source _lifetime;
};
