#include <viewer/tools/ViewportVisual.h>

#include <viewer/pages/DocumentViewerPage.h>
#include <viewer/ViewerItems.h>

ViewportVisual::ViewportVisual(const QQuickItem& viewer, const std::shared_ptr<DocumentViewerPage>& page,
    std::shared_ptr<const IPdfViewport> viewport)
    : _page(page), _viewport(std::move(viewport)),
      _item(createItem(viewer, "tools/ViewportVisual.qml",
          {{"title", _viewport->name()}, {"ratio", _viewport->measurement()->ratioLabel()}}))
{
    refresh();
}

ViewportVisual::~ViewportVisual()
{
    if (const auto page = _page.lock(); page && _item)
        page->unplace(*_item);
}

void ViewportVisual::refresh()
{
    const auto page = _page.lock();
    if (!page || !_item)
        return;
    const Matrix2D placement = page->place(*_item, _viewport->bounds());
    _item->setProperty("pixel", 1 / (placement.scaleX() * page->scale()));
}
