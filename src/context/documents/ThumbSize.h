#pragma once

#include <QByteArray>

// Each page has one kept picture, for whatever it is shown in. A picture fills the room that it was made for in one
// direction. Only PNG pictures tell their size; others count as large.
bool isLargeEnough(const QByteArray& picture, quint32 width, quint32 height);
