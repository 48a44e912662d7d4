#include <viewer/pages/PageContent.h>

#include <document/IPdfDocument.h>
#include <document/SearchQueries.h>
#include <framework/Logger.h>
#include <framework/Task.h>

#include <unordered_map>

std::shared_ptr<PageContent> PageContent::create(std::shared_ptr<IPdfPage> page)
{
    const std::shared_ptr<PageContent> content(new PageContent(std::move(page)));
    content->subscribe();
    content->reload();
    return content;
}

PageContent::~PageContent()
{
    _lifetime.request_stop();
}

// The page emits its events on the thread that changes it, so they are forwarded to the UI thread.
void PageContent::subscribe()
{
    const auto weak = weak_from_this();
    _events.push_back(_page->annotationsChanged.subscribe([weak](const auto&, const ElementChangeArgs& change) {
        postToUi([weak, change] {
            if (const auto self = weak.lock())
                self->onAnnotationsChanged(change);
        });
    }));
    _events.push_back(_page->viewportsChanged.subscribe([weak](const auto&, const auto&) {
        postToUi([weak] {
            if (const auto self = weak.lock())
                self->reload();
        });
    }));
}

void PageContent::onAnnotationsChanged(const ElementChangeArgs& change)
{
    if (change.action() == PageElementAction::Flatten)
        _isTextStale = true;
    reload();
}

void PageContent::reload()
{
    _isStale = true;
    if (!_isReading)
        read(shared_from_this()).forget();
}

Task<> PageContent::read(std::shared_ptr<PageContent> self)
{
    const std::weak_ptr<PageContent> weak = self;
    const auto page = self->_page;
    const auto token = self->_lifetime.get_token();
    self->_isReading = true;
    while (self && std::exchange(self->_isStale, false)) {
        const auto previous = self->_items;
        bool isTextStale = std::exchange(self->_isTextStale, false);
        self.reset(); // so that this object can be destroyed while its content is being read
        std::shared_ptr<Items> items;
        Fields fields;
        auto viewports = std::make_shared<Viewports>();
        std::shared_ptr<const IPdfTextElement> text;
        try {
            co_await toPool();
            items = std::make_shared<Items>(list(*page, *previous));
            fields = page->formFields();
            *viewports = page->searchViewports();
            co_await toUi();
            if ((self = weak.lock())) {
                self->_items = std::make_shared<Items>(*items);
                self->_fields = std::move(fields);
                self->_viewports = viewports;
            }
            self.reset();
            co_await toPool();
            if (std::exchange(isTextStale, false) && !token.stop_requested())
                text = page->extractText();
            readAreas(*page, *items, token);
        } catch (const std::exception&) {
            Logger::write(std::current_exception(), true); // continue with what was read before the failure
        }
        co_await toUi();
        self = weak.lock();
        if (!self)
            co_return;
        if (items)
            self->_items = items;
        if (text)
            self->_text = text;
        if (isTextStale) // a failure occurred before the text was read
            self->_isTextStale = true;
    }
    self->_isReading = false;
    self->completed();
}

PageContent::Items PageContent::list(IPdfPage& page, const Items& previous)
{
    std::unordered_map<const IPdfElement*, const Item*> knownItems;
    for (const Item& item : previous)
        knownItems.emplace(item.annotation.get(), &item);
    Items items;
    for (const auto& annotation : page.searchAnnotations({})) {
        if (annotation->type() == PdfAnnotationType::Unknown || annotation->isHidden())
            continue; // for example the popup window of a note, which is not drawn on the page
        const auto before = knownItems.find(annotation.get());
        const auto appearance = annotation->appearance(); // each change of the appearance creates a new object
        const bool isSame = before != knownItems.end() && before->second->appearance == appearance;
        items.push_back({annotation, annotation->bounds(), appearance, isSame ? before->second->area : nullptr});
    }
    return items;
}

void PageContent::readAreas(IPdfPage& page, Items& items, const std::stop_token& token)
{
    const auto document = page.document();
    for (Item& item : items) {
        if (!document || token.stop_requested())
            return;
        // Form fields react to taps within their bounds, not only on their border or text.
        if (!item.area && !std::dynamic_pointer_cast<IPdfWidget>(item.annotation))
            item.area = std::make_shared<AnnotationArea>(outlinesOf(*document, *item.annotation));
    }
}

template <class Area>
PageContent::Annotations PageContent::find(
    const Rectangle2D& searchBounds, bool (AnnotationArea::*isHit)(const Area&) const, const Area& area) const
{
    Annotations found;
    for (const Item& item : *_items) {
        if (!item.bounds.intersectsWith(searchBounds) || item.annotation->objectState() != PdfObjectState::Attached)
            continue;
        const bool isDrawn = item.area && !item.area->isEmpty();
        if (isDrawn ? (*item.area.*isHit)(area) : item.annotation->hitTest(area))
            found.push_back(item.annotation);
    }
    return found;
}

PageContent::Annotations PageContent::findTouched(const Circle2D& circle) const
{
    return find(circle.bounds(), &AnnotationArea::isTouchedBy, circle);
}

PageContent::Annotations PageContent::findCrossed(const Line2D& line) const
{
    return find(line.toRectangle(), &AnnotationArea::isCrossedBy, line);
}

PageContent::Annotations PageContent::findInside(const Rectangle2D& region) const
{
    // An annotation's rectangle may be much larger than what it shows: a text box is wider than a short text, and the
    // rectangle of a rotated shape is the bounding box of its rotated bounding box.
    const auto isInside = [&](const Item& item) {
        return region.contains(item.bounds)
            || (item.area && !item.area->isEmpty() && region.contains(item.area->bounds()));
    };
    Annotations inside;
    for (const Item& item : *_items)
        if (isInside(item) && item.annotation->objectState() == PdfObjectState::Attached)
            inside.push_back(item.annotation);
    return inside;
}
