#pragma once

#include <document/IPdfRasterizer.h>
#include <viewer/pages/DisplayStyle.h>

#include <QTimer>
#include <unordered_set>
#include <vector>

// Renders tiles of pages on several threads, visible ones first. Call it on the UI thread only. Does not keep any
// images.
class DocumentCache : public std::enable_shared_from_this<DocumentCache> {
public:
    struct Tile {
        std::shared_ptr<IPdfPage> page;
        Rectangle2D bounds; // page units
        double scale = 1; // pixels per page unit
        bool includeAnnotations = true;
        bool highlightForms = false;
        DisplayStyle style;
        double distance = 0; // from the visible area; 0 if visible. The caller updates it while the request waits.
    };
    struct RenderedTile {
        QImage image; // null if there is nothing to show; row 0 is the bottom row
        quint64 revision = 0; // revision of the page that was drawn
        QImage preparedImage; // `image` with `style` applied
        DisplayStyle style; // style of `preparedImage`
    };

    // Without a rasterizer all pages stay empty.
    explicit DocumentCache(std::shared_ptr<IPdfRasterizer> rasterizer);

    Task<RenderedTile> render(std::shared_ptr<const Tile> tile, std::stop_token token);
    // Lets the engine parse a page that will be shown soon. After that, its tiles can be drawn in parallel.
    Task<> prepare(std::shared_ptr<IPdfPage> page, std::stop_token token);

private:
    struct Request;

    static bool isOnScreen(const Request& request);
    bool isWaitingOnScreen() const;
    bool isNew(const Request& request) const; // the page has not been drawn yet
    bool isSlow(const Request& request) const; // parsing the page takes long, and has delayed other pages
    bool canStart(const Request& request) const;
    void preempt();
    void startNext();
    static Task<RenderedTile> draw(
        std::shared_ptr<IPdfRasterizer> rasterizer, std::shared_ptr<const Tile> tile, std::stop_token token);

    std::shared_ptr<IPdfRasterizer> _rasterizer;
    std::vector<std::shared_ptr<Request>> _waiting;
    std::vector<std::shared_ptr<Request>> _running;
    std::unordered_set<quint32> _drawnPages; // page numbers
    std::unordered_set<quint32> _slowPages; // page numbers
    QTimer _watch;
};
