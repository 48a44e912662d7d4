#pragma once

#include <document/IPdfViewport.h>

#include <QQuickItem>

class DocumentViewerPage;

// Marks a measuring region on its page, with its name and its scale.
class ViewportVisual {
public:
    ViewportVisual(const QQuickItem& viewer, const std::shared_ptr<DocumentViewerPage>& page,
        std::shared_ptr<const IPdfViewport> viewport);
    ~ViewportVisual();
    // Call it after zooming, so that the text keeps its size on the screen.
    void refresh();

private:
    const std::weak_ptr<DocumentViewerPage> _page;
    const std::shared_ptr<const IPdfViewport> _viewport;
    const std::unique_ptr<QQuickItem> _item;
};
