#pragma once

#include <QString>

// A file name made of a text that came from a document or from the user: it leads to no other folder, hides nothing,
// and is short enough to get an extension or a number. `fallback` stands in when nothing is left.
QString safeFileName(const QString& text, const QString& fallback = QStringLiteral("Document"));

QString withoutPdf(const QString& name); // "Plan 1.2" for "Plan 1.2.pdf": names of other files begin with that
