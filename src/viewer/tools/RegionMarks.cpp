#include <viewer/tools/RegionMarks.h>

#include <document/IPdfViewport.h>
#include <viewer/DocumentViewer.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/selection/ViewportVisual.h>
#include <viewer/ViewerItems.h>

// Those of one page, as its content tells them.
struct RegionMarks::PageMarks {
    struct Mark {
        std::unique_ptr<ViewportVisual> item;
        Subscription chosen;
    };

    PageMarks(DocumentViewer& viewer, DocumentViewerPage& page) : viewer(viewer), page(page)
    {
        read = page.content()->completed.subscribe([this] { update(); });
        update();
    }
    ~PageMarks() { clear(); }

    void update()
    {
        const auto* const regions = page.content()->viewports();
        if (!regions || *regions == shown)
            return;
        clear();
        shown = *regions;
        for (const auto& region : shown)
            add(region);
        place();
    }
    void add(const std::shared_ptr<IPdfViewport>& region)
    {
        const auto measure = region->measurement();
        const QVariantMap texts{{"name", region->name()}, {"ratio", measure ? measure->ratioLabel() : QString()}};
        auto item = createItem(viewer, "selection/ViewportLabel.qml", texts);
        auto* const visual = qobject_cast<ViewportVisual*>(item.release());
        if (!visual)
            return;
        marks.push_back({std::unique_ptr<ViewportVisual>(visual), visual->chosen.subscribe([this, region] {
            viewer.selectNone();
            if (auto* const selected = viewer.selectedAnnotations())
                selected->add(region);
        })});
    }
    // As large on the screen at every zoom.
    void place()
    {
        scale = page.scale();
        for (std::size_t i = 0; i < marks.size(); ++i) {
            const Matrix2D placement = page.place(*marks[i].item, shown[i]->bounds());
            marks[i].item->setProperty("pixel", 1 / (placement.scaleX() * scale));
        }
    }
    void clear()
    {
        for (const Mark& mark : marks)
            page.unplace(*mark.item);
        marks.clear();
    }

    DocumentViewer& viewer;
    DocumentViewerPage& page;
    Subscription read;
    PageContent::Viewports shown;
    std::vector<Mark> marks;
    double scale = 0;
};

void RegionMarks::show(DocumentViewer& viewer, const std::vector<std::shared_ptr<DocumentViewerPage>>& pages)
{
    std::erase_if(_pages, [&](const auto& known) { return !std::ranges::count(pages, known.first); });
    for (const auto& page : pages) {
        auto& marks = _pages[page];
        if (!marks)
            marks = std::make_shared<PageMarks>(viewer, *page);
        else if (marks->scale != page->scale())
            marks->place();
    }
}
