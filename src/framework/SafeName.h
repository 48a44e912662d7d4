#pragma once

#include <QString>

// Converts a text from a document or from the user to a valid file name. The name does not refer to another folder, is
// not hidden, and is short enough to add an extension or a number. Returns `fallback` if nothing is left.
QString safeFileName(const QString& text, const QString& fallback = QStringLiteral("Document"));

// Removes the extension “.pdf”. Keeps everything else after a dot, as in “Plan 1.2”.
QString withoutPdfExtension(const QString& name);
