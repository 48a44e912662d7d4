#pragma once

#include <QString>
#include <vector>

// Functions for the small XML documents that describe tiles and toasts.
namespace NotificationXml {

QString escaped(const QString& text);
QString image(const QString& source, const QString& alternative = {});
// Returns a <text> element for each text, numbered from 1. Omits empty texts, but counts them.
QString texts(const std::vector<QString>& texts);

struct Notification {
    QString image;
    std::vector<QString> texts; // from the first <binding> element
    bool isLong = false;
    bool isSilent = false;
};
Notification read(const QString& document);

} // namespace NotificationXml
