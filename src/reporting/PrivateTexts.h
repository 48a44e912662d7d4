#pragma once

#include <QString>

// Removes details about the user's files from a log line: everything from the first absolute path or URL on, everything
// between quotation marks, and the title of a document. Only lines that are sent need this, not the log on this device.
QString withoutPrivateTexts(QString line);
