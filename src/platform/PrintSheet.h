#pragma once

#include <QPageLayout>
#include <services/IPrintManager.h>

class QPainter;

// How the pages of a document are placed on paper.
struct PrintSettings {
    QPageLayout layout;
    bool hasAnnotations = true;
    bool isAutoRotated = true; // rotates pages to match the orientation of the paper
    bool hasMargins = true;
    bool isFitted = true; // scales pages to fit the paper; otherwise, they keep their real size
};

// Draws one page. `sheet` is the size of the paper in pixels of the painter.
void paintSheet(
    QPainter& painter, const QSize& sheet, const PrintJob& job, quint32 pageNumber, const PrintSettings& settings);
