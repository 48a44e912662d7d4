#pragma once

#include <document/IPdfRasterizer.h>
#include <viewer/pages/PictureLook.h>

#include <QTimer>
#include <unordered_set>
#include <vector>

// Has the pages of a document drawn for the viewer, piece by piece on several threads: what is on the screen first. It
// belongs to the UI thread, and keeps nothing.
class DocumentCache : public std::enable_shared_from_this<DocumentCache> {
public:
    struct Piece {
        std::shared_ptr<IPdfPage> page;
        Rectangle2D bounds; // page units
        double scale = 1; // pixels in a page unit
        bool includeAnnotations = true;
        bool highlightForms = false;
        PictureLook look;
        double distance = 0; // from what is on the screen; 0 is there. Whoever asks keeps it true while he waits.
    };
    struct Picture {
        QImage image; // null when there is nothing to see. Row 0 is the lower edge of the piece.
        quint64 revision = 0; // of the page, as drawn
        QImage readyImage; // the same, ready for the screen
        PictureLook look; // of that one
    };

    // Without a rasterizer all pages stay empty.
    explicit DocumentCache(std::shared_ptr<IPdfRasterizer> rasterizer);

    Task<Picture> render(std::shared_ptr<const Piece> piece, std::stop_token token);
    // Has a page read that will be shown in a moment. Then all of its pieces can be drawn at once.
    Task<> prepare(std::shared_ptr<IPdfPage> page, std::stop_token token);

private:
    struct Request;

    static bool isOnScreen(const Request& request);
    bool isWaitingOnScreen() const;
    bool isNew(const Request& request) const; // its page has not been drawn yet
    bool isSlow(const Request& request) const; // its page has kept others waiting
    bool mayStart(const Request& request) const;
    void makeWay();
    void startNext();
    static Task<Picture> draw(
        std::shared_ptr<IPdfRasterizer> rasterizer, std::shared_ptr<const Piece> piece, std::stop_token token);

    std::shared_ptr<IPdfRasterizer> _rasterizer;
    std::vector<std::shared_ptr<Request>> _waiting;
    std::vector<std::shared_ptr<Request>> _running;
    std::unordered_set<quint32> _drawnPages; // by their numbers
    std::unordered_set<quint32> _slowPages; // by their numbers, too
    QTimer _watch;
};
