#pragma once

#include <QString>

// Removes details about the user's files from a log line: everything from the first absolute path on, everything
// between quotation marks, and the title of a document. Only for lines that are sent; the log on this device contains
// them.
QString withoutPrivateTexts(QString line);
