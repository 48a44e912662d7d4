#pragma once

#include <engine/Color.h>

#include <QByteArray>

namespace rudu {

// How the text of a form field or of a free text is drawn.
struct DefaultAppearance {
    Color fill;
    Color stroke;
    double lineWidth = 1;
    double characterSpacing = 0;
    QByteArray font = "Helv"; // its name in the form's resources
    double fontSize = 0; // 0: as large as fits

    // In files it is a piece of content: "0 0 1 rg /Helv 12 Tf". What it does not say stays as above.
    static DefaultAppearance parse(const QByteArray& content);
    QByteArray toContent() const; // the colours, the font and its size
    QByteArray colorContent() const;

    bool operator==(const DefaultAppearance&) const = default;
};

} // namespace rudu
