#pragma once

#include <engine/Color.h>

#include <QByteArray>

namespace rudu {

// Text style of a form field or free text annotation (/DA).
struct DefaultAppearance {
    Color fill;
    Color stroke;
    double lineWidth = 1;
    double characterSpacing = 0;
    QByteArray font = "Helv"; // resource name
    double fontSize = 0; // 0: automatic

    // Parses content stream operators such as "0 0 1 rg /Helv 12 Tf". Missing values keep their defaults.
    static DefaultAppearance parse(const QByteArray& content);
    QByteArray toContent() const; // colors, font and font size
    QByteArray colorContent() const;

    bool operator==(const DefaultAppearance&) const = default;
};

} // namespace rudu
