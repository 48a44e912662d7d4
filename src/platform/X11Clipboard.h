#pragma once

#include <QByteArray>

// Returns the clipboard content of another X11 program in this MIME type, or nothing if the program does not provide
// it. Can be called on any thread. With QClipboard, a program that needs seconds to encode a photo would block the UI
// thread.
QByteArray readX11Clipboard(const QByteArray& mimeType);
