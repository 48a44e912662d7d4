#pragma once

#include <viewer/pages/DocumentCache.h>
#include <viewer/pages/IDocumentViewerLayer.h>
#include <viewer/pages/PixelGrid.h>

#include <functional>
#include <limits>

// A layer on a page, with its state.
struct ShownLayer {
    static constexpr quint64 never = std::numeric_limits<quint64>::max();

    std::shared_ptr<IDocumentViewerLayer> layer;
    bool isActive = false; // the user is drawing on it
    QString annotationId; // id of the annotation that was created from the layer
    quint64 renderedSince = never; // first revision of the page whose images contain the drawing
    std::vector<Subscription> events;
};

// The image of a tile, or the low-resolution image of a whole page. Layers are painted over it. It is divided into
// parts, so that only those with changes are sent to the screen.
class DocumentViewerPageSegment : public std::enable_shared_from_this<DocumentViewerPageSegment> {
public:
    // `tile` defines how the page is drawn. Its bounds and scale are replaced by those of `pixels` and `grid`.
    DocumentViewerPageSegment(
        std::shared_ptr<DocumentCache> cache, DocumentCache::Tile tile, const PixelGrid& grid, const QRect& pixels);

    const quint64 id;

    const PixelGrid& grid() const { return _grid; }
    const QRect& pixels() const { return _pixels; } // position in the grid
    Rectangle2D bounds() const { return _grid.region(_pixels); }

    void setDistance(double distance) { _tile->distance = distance; }
    bool isOnScreen() const { return _tile->distance == 0; }
    // Draws the image, unless that was done or is in progress. If the page cannot be drawn, the task finishes without
    // an image. After `dispose`, it fails with a CanceledError.
    Task<> load();
    bool isLoading() const { return _loading && !_loading->isDone(); }
    // Draws the image again after a change of the page. Calls during a drawing cause only one more drawing.
    void reload();
    void reload(bool includeAnnotations, bool highlightForms);
    void dispose() { _lifetime.request_stop(); }
    std::function<void(const DocumentViewerPageSegment&)> loaded; // called after every drawing
    bool isDrawn() const { return _loading && _loading->isDone() && hasImage(); }

    // The image without the layers. Row 0 of its `original()` is the bottom row.
    const PreparedImage& baseImage() const { return _baseImage; }
    bool hasImage() const { return !_baseImage.image.isNull(); }
    quint64 revision() const { return _revision; }
    void setBaseImage(QImage newImage, quint64 revision);
    // Sets the style for the next drawing.
    void setStyle(const DisplayStyle& style) { _tile->style = style; }
    // Shows a copy of `segments`, scaled to fit, until the image of this segment is drawn.
    void fillFrom(const std::vector<std::shared_ptr<DocumentViewerPageSegment>>& segments);

    // Marks a region in which the layers have changed. `paint` updates it.
    void invalidate(const Rectangle2D& region);
    void paint(const std::vector<ShownLayer>& layers);
    // Whether a layer has to be painted here, because the image does not contain its drawing yet.
    bool needsLayer(const ShownLayer& shown) const;

    // Parts of the image. The version of a part changes with its content.
    std::size_t partCount() const { return _partVersions.size(); }
    QRect part(std::size_t index) const; // in pixels of the image
    int partVersion(std::size_t index) const { return _partVersions[index]; }
    QImage image() const { return _image.isNull() ? _baseImage.original() : _image; }
    // Returns the image with this style applied. Returns null if layers are painted over it, or if it was drawn for
    // another style.
    QImage preparedImage(const DisplayStyle& style) const;

private:
    Task<> drawUntilCurrent();
    QRect imageRect() const { return {QPoint(), _pixels.size()}; }
    int partColumns() const;

    std::shared_ptr<DocumentCache> _cache;
    std::shared_ptr<DocumentCache::Tile> _tile;
    PixelGrid _grid;
    QRect _pixels;
    std::optional<Task<>> _loading;
    bool _isStale = false;
    std::stop_source _lifetime;

    PreparedImage _baseImage;
    quint64 _revision = 0;
    QImage _image; // image with the layers painted over it; null if there are none
    QRect _dirty;
    std::vector<int> _partVersions;
};
