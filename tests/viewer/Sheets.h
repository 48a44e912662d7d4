#pragma once

#include <QQuickWindow>
#include <support/FakePage.h>
#include <support/Printing.h>
#include <viewer/layouts/IDocumentViewerLayout.h>
#include <viewer/pages/IDocumentViewerPage.h>

// Page without a document.
class Sheet : public FakePage {
public:
    Sheet(int number, const PaperSize& size) : FakePage(PageRotation::None, size), _number(number) { }

    quint32 pageNumber() const override { return _number; }
    Matrix2D defaultMatrix() const override { return Matrix2D::createFlipY(bounds().center()); }

private:
    quint32 _number;
};

// Shows one layout in a window.
class LayoutWindow {
public:
    explicit LayoutWindow(IDocumentViewerLayout& layout, QSize size = {600, 800})
    {
        window.resize(size);
        layout.view().setParentItem(window.contentItem());
        layout.view().setSize(size);
        window.show();
    }

    QQuickWindow window;
};
