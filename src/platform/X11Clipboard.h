#pragma once

#include <QByteArray>

// Returns what another program has copied, in this type. Empty if the program does not provide it. Only for X11. Can be
// called on any thread, because the other program may need seconds to encode a photo, and Qt would block the UI thread
// meanwhile.
QByteArray readX11Clipboard(const QByteArray& mimeType);
