#pragma once

#include <framework/Task.h>
#include <geometry/Rectangle2D.h>

#include <QByteArray>
#include <stop_token>

class IPdfPage;

// The pixels of a part of a page, row by row.
struct ImageContent {
    QByteArray data;
    quint32 width = 0;
    quint32 height = 0;
    quint32 components = 0; // bytes per pixel
    quint32 stride = 0; // bytes per row
    quint64 revision = 0; // `IPdfPage::revision` that the image shows
};

class IPdfRasterizer {
public:
    virtual ~IPdfRasterizer() = default;

    // Draws the area `bounds`, which is in page space. `highlightForms` tints the form fields that can be filled in.
    virtual Task<ImageContent> rasterize(std::shared_ptr<IPdfPage> page, Rectangle2D bounds, double scale,
        bool includeAnnotations, bool highlightForms, std::stop_token token = {}) = 0;
};
