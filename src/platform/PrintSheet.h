#pragma once

#include <QPageLayout>
#include <services/IPrintManager.h>

class QPainter;

// How the pages of a document come on paper.
struct PrintSettings {
    QPageLayout layout;
    bool hasAnnotations = true;
    bool isAutoRotated = true; // turn a page that lies across the sheet
    bool hasMargins = true;
    bool isFitted = true; // as large as fits; else in its real size
};

// Draws one page onto a sheet whose full size in the painter's pixels is `sheet`.
void paintSheet(
    QPainter& painter, const QSize& sheet, const PrintJob& job, quint32 pageNumber, const PrintSettings& settings);
