#pragma once

#include <document/ElementChangeArgs.h>
#include <document/IPdfPage.h>
#include <document/IPdfWidget.h>
#include <viewer/pages/AnnotationArea.h>

// The annotations, measuring regions and text of a page, for hit testing. Loaded and updated on the thread pool,
// because that may have to wait for a save. The functions do not wait, but return what is loaded so far.
class PageContent : public std::enable_shared_from_this<PageContent> {
public:
    using Annotations = std::vector<std::shared_ptr<IPdfAnnotation>>;
    using Fields = std::vector<std::shared_ptr<IPdfWidget>>;
    using Viewports = std::vector<std::shared_ptr<IPdfViewport>>;

    // Starts loading.
    static std::shared_ptr<PageContent> create(std::shared_ptr<IPdfPage> page);
    ~PageContent();

    // Returns the annotations under the circle in z-order, the lowest first. Annotations without an outline, or whose
    // outline is not loaded yet, are tested with their `hitTest`.
    Annotations findTouched(const Circle2D& circle) const;
    Annotations findCrossed(const Line2D& line) const;
    Annotations findInside(const Rectangle2D& region) const; // annotations completely inside the region
    const Fields& fields() const { return _fields; } // in tab order
    const Viewports* viewports() const { return _viewports.get(); } // null until loaded
    const std::shared_ptr<const IPdfTextElement>& text() const { return _text; } // null until loaded

    // Whether everything is loaded and up to date.
    bool isComplete() const { return !_isReading; }
    Event<> completed;

private:
    template <class Area>
    Annotations find(
        const Rectangle2D& searchBounds, bool (AnnotationArea::*isHit)(const Area&) const, const Area& area) const;
    struct Item {
        std::shared_ptr<IPdfAnnotation> annotation;
        Rectangle2D bounds;
        std::shared_ptr<const IPdfAppearance> appearance;
        std::shared_ptr<const AnnotationArea> area; // outline of the appearance; null until loaded
    };
    using Items = std::vector<Item>;

    explicit PageContent(std::shared_ptr<IPdfPage> page) : _page(std::move(page)) { }

    void subscribe();
    void onAnnotationsChanged(const ElementChangeArgs& change);
    void reload();
    static Task<> read(std::shared_ptr<PageContent> self);
    static Items list(IPdfPage& page, const Items& previous);
    static void readAreas(IPdfPage& page, Items& items, const std::stop_token& token);

    std::shared_ptr<IPdfPage> _page;
    std::vector<Subscription> _events;
    std::shared_ptr<const Items> _items = std::make_shared<Items>();
    Fields _fields;
    std::shared_ptr<const Viewports> _viewports;
    std::shared_ptr<const IPdfTextElement> _text;

    bool _isReading = false;
    bool _isStale = false; // the page has changed since the loading began
    bool _isTextStale = true;
    std::stop_source _lifetime;
};
