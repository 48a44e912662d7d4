#pragma once

#include <document/ElementChangeArgs.h>
#include <document/IPdfPage.h>
#include <document/IPdfWidget.h>
#include <viewer/pages/AnnotationArea.h>

// What lies on a page to be touched: annotations, measuring regions and text. The pool reads it and keeps it up to
// date, for that may have to wait for a save; the UI thread only looks at what is known by now.
class PageContent : public std::enable_shared_from_this<PageContent> {
public:
    using Annotations = std::vector<std::shared_ptr<IPdfAnnotation>>;
    using Fields = std::vector<std::shared_ptr<IPdfWidget>>;
    using Viewports = std::vector<std::shared_ptr<IPdfViewport>>;

    // Begins to read.
    static std::shared_ptr<PageContent> create(std::shared_ptr<IPdfPage> page);
    ~PageContent();

    // The annotations under the circle, the lowest first. Where a drawing has not been read yet, its bounds count.
    Annotations findTouched(const Circle2D& circle) const;
    Annotations findCrossed(const Line2D& line) const;
    Annotations findInside(const Rectangle2D& region) const; // all of them
    const Fields& fields() const { return _fields; } // in the order in which keys lead through them
    const Viewports* viewports() const { return _viewports.get(); } // null: not known yet
    const std::shared_ptr<const IPdfTextElement>& text() const { return _text; } // null: not known yet

    // Everything has been read as it is now.
    bool isComplete() const { return !_isReading; }
    Event<> completed;

private:
    template <class Area>
    Annotations find(
        const Rectangle2D& reach, bool (AnnotationArea::*isHit)(const Area&) const, const Area& area) const;
    struct Item {
        std::shared_ptr<IPdfAnnotation> annotation;
        Rectangle2D bounds;
        std::shared_ptr<const IPdfAppearance> drawing;
        std::shared_ptr<const AnnotationArea> area; // of the drawing; null: not read yet
    };
    using Items = std::vector<Item>;

    explicit PageContent(std::shared_ptr<IPdfPage> page) : _page(std::move(page)) { }

    void follow();
    void onAnnotationsChanged(const ElementChangeArgs& change);
    void readAgain();
    static Task<> read(std::shared_ptr<PageContent> self);
    static Items list(IPdfPage& page, const Items& known);
    static void readAreas(IPdfPage& page, Items& items, const std::stop_token& token);

    std::shared_ptr<IPdfPage> _page;
    std::vector<Subscription> _events;
    std::shared_ptr<const Items> _items = std::make_shared<Items>();
    Fields _fields;
    std::shared_ptr<const Viewports> _viewports;
    std::shared_ptr<const IPdfTextElement> _text;

    bool _isReading = false;
    bool _isStale = false; // something has changed meanwhile
    bool _isTextStale = true;
    std::stop_source _end;
};
