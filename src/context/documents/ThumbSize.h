#pragma once

#include <QByteArray>

// Whether a cached thumbnail is large enough to be shown at this size. There is one thumbnail per page, for all views.
// Thumbnails keep the aspect ratio of the page, so it is enough if either the width or the height matches. Images other
// than PNG always count as large enough.
bool isLargeEnough(const QByteArray& thumb, quint32 width, quint32 height);
