#pragma once

#include <QString>
#include <vector>

// Tiles and toasts are described by small XML documents. Here are their elements, and what a desktop needs of one.
namespace NoticeXml {

QString escaped(const QString& text);
QString image(const QString& source, const QString& alternative = {});
// Texts are numbered from 1. One without content has no element, but keeps its number.
QString texts(const std::vector<QString>& texts);

struct Notice {
    QString image;
    std::vector<QString> texts; // of the first of several forms
    bool isLong = false;
    bool isSilent = false;
};
Notice read(const QString& document);

} // namespace NoticeXml
