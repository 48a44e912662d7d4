#pragma once

#include <QByteArray>

// What another program has copied, in the type that it offers; empty when it does not give it. Where the desktop runs
// on X11, this works on any thread: the other program may need seconds to encode a photo, and Qt would hold up the
// window.
QByteArray readX11Clipboard(const QByteArray& mimeType);
