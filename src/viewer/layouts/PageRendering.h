#pragma once

#include <framework/Event.h>
#include <framework/Task.h>
#include <geometry/Rectangle2D.h>
#include <viewer/pages/IDocumentViewerPage.h>

class QQuickItem;

// Has the pages near a view drawn: first what is seen of them, then what lies around that, last the small pictures.
class PageRendering {
public:
    using Pages = std::vector<std::shared_ptr<IDocumentViewerPage>>;

    struct View {
        Pages pages; // that are not out of range
        Rectangle2D viewport;
        double scale = 1;
        int currentPage = 0;
        int rings = 0; // of views around this one that are drawn ahead
    };

    // The canvas stays hidden until there is something to see on it.
    explicit PageRendering(QQuickItem& canvas);
    ~PageRendering();

    Event<> drawn; // all that is seen

    void setView(View view) { _view = std::move(view); }
    // Begins after the pause, with the view that there is by then. A start that is waiting already is enough.
    void start(std::chrono::milliseconds pause);
    void startNow();
    void stop() { _pass.request_stop(); }
    // What takes longer to draw fades in as a white sheet.
    void fadeInSoon();

private:
    Task<> run(std::chrono::milliseconds pause);
    std::vector<Task<>> renderVisible() const;
    std::vector<Task<>> renderAhead() const;
    Pages pagesOutward() const;
    void appear(std::chrono::milliseconds duration);
    Task<> fadeInLater();

    QQuickItem& _canvas;
    View _view;
    Rectangle2D _renderedViewport; // when it was last drawn
    bool _isStarting = false;
    bool _isShown = false;
    std::stop_source _pass;
    std::stop_source _life;
};
