#pragma once

#include <QString>

// Converts a text from a document or from the user to a valid file name. The name does not refer to another folder, is
// not hidden, and is short enough to add an extension or a number. Returns `fallback` if nothing is left.
QString safeFileName(const QString& text, const QString& fallback = QStringLiteral("Document"));

QString withoutPdfExtension(
    const QString& name); // removes only the extension “.pdf”, and keeps other dots as in “Plan 1.2”
