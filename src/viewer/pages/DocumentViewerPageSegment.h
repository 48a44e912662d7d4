#pragma once

#include <viewer/pages/DocumentCache.h>
#include <viewer/pages/IDocumentViewerLayer.h>
#include <viewer/pages/PixelGrid.h>

#include <functional>
#include <limits>

// A layer as a page shows it.
struct ShownLayer {
    static constexpr quint64 never = std::numeric_limits<quint64>::max();

    std::shared_ptr<IDocumentViewerLayer> layer;
    bool isActive = false; // somebody draws on it
    QString annotationId; // of the annotation that it became
    quint64 drawnSince = never; // the page's own pictures contain the drawing from this revision on
    std::vector<Subscription> events;
};

// The picture of a part of a page: of one cell of its grid, or of the whole page in the small. Layers are painted over
// it, and what they changed goes to the screen in small parts.
class DocumentViewerPageSegment : public std::enable_shared_from_this<DocumentViewerPageSegment> {
public:
    // The piece says how the page is drawn; its place comes from the grid.
    DocumentViewerPageSegment(
        std::shared_ptr<DocumentCache> cache, DocumentCache::Piece piece, const PixelGrid& grid, const QRect& pixels);

    const quint64 id;

    const PixelGrid& grid() const { return _grid; }
    const QRect& pixels() const { return _pixels; } // of the grid
    Rectangle2D bounds() const { return _grid.region(_pixels); }

    void setDistance(double distance) { _piece->distance = distance; }
    bool isOnScreen() const { return _piece->distance == 0; }
    // Has the picture drawn, unless that was done or is being done. The task ends without a picture when the page
    // cannot be drawn, and with a CanceledError after `dispose`.
    Task<> load();
    bool isLoading() const { return _loading && !_loading->isDone(); }
    // The page has changed: draws it again. What changes meanwhile takes one more drawing, however much it is.
    void reload();
    void reload(bool includeAnnotations, bool highlightForms);
    void dispose() { _life.request_stop(); }
    std::function<void(const DocumentViewerPageSegment&)> loaded; // called for every picture that was drawn
    bool isDrawn() const { return _loading && _loading->isDone() && hasPicture(); }

    // Without the layers. Row 0 of the original is its lower edge on the page.
    const ReadyPicture& picture() const { return _picture; }
    bool hasPicture() const { return !_picture.image.isNull(); }
    quint64 revision() const { return _revision; }
    void setPicture(QImage picture, quint64 revision);
    // How it will be shown.
    void setLook(const PictureLook& look) { _piece->look = look; }
    // Shows what the pictures below show, until the page is drawn.
    void cover(const std::vector<std::shared_ptr<DocumentViewerPageSegment>>& below);

    // The layers have changed there; `paint` shows it.
    void invalidate(const Rectangle2D& region);
    void paint(const std::vector<ShownLayer>& layers);
    // Whether the layer is still to be painted here.
    bool needs(const ShownLayer& shown) const;

    // What the screen gets, in parts that are quick to replace. The version of a part tells whether it has changed.
    std::size_t partCount() const { return _partVersions.size(); }
    QRect part(std::size_t index) const; // pixels of the picture
    int partVersion(std::size_t index) const { return _partVersions[index]; }
    QImage image() const { return _image.isNull() ? _picture.original() : _image; }
    // The image with that look, which takes no time; null when layers lie over it, or when it was drawn for another
    // one.
    QImage readyImage(const PictureLook& look) const;

private:
    Task<> drawUntilCurrent();
    QRect wholePicture() const { return {QPoint(), _pixels.size()}; }
    int partColumns() const;

    std::shared_ptr<DocumentCache> _cache;
    std::shared_ptr<DocumentCache::Piece> _piece;
    PixelGrid _grid;
    QRect _pixels;
    std::optional<Task<>> _loading;
    bool _isStale = false;
    std::stop_source _life;

    ReadyPicture _picture;
    quint64 _revision = 0;
    QImage _image; // with the layers; null without any
    QRect _dirty;
    std::vector<int> _partVersions;
};
