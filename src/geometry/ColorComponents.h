#pragma once

#include <framework/QmlValue.h>
#include <geometry/ClampedNumbers.h>

#include <QJsonValue>

// A color in the format 0xAARRGGBB.
struct ColorComponents {
    quint32 value = 0;

    constexpr ColorComponents() = default;
    // Takes the low 32 bits of an integer. Throws for negative numbers.
    template <std::integral T> constexpr ColorComponents(T number) : value(static_cast<quint32>(number))
    {
        if constexpr (std::signed_integral<T>)
            if (number < 0)
                throwNegative();
    }
    constexpr ColorComponents(quint8 red, quint8 green, quint8 blue, quint8 alpha = 255)
        : value(quint32(alpha) << 24 | quint32(red) << 16 | quint32(green) << 8 | blue)
    {
    }

    static constexpr ColorComponents fromValues(
        ProportionF red, ProportionF green, ProportionF blue, ProportionF alpha = 1)
    {
        return {red.byteValue(), green.byteValue(), blue.byteValue(), alpha.byteValue()};
    }
    static ColorComponents random(ProportionF opacity = 1);
    // Takes the hue in degrees, and saturation and value from 0 to 1.
    static ColorComponents fromHSV(double hue, double saturation, double value);
    // Parses "#RRGGBB", "AARRGGBB" or "0xAARRGGBB".
    static ColorComponents fromHex(const QString& hex);
    static ColorComponents fromHexOrDefault(const QString& hex, ColorComponents defaultValue = 0);

    // Returns the color as a number. `fromJson` also reads hexadecimal strings, and objects with one number per
    // channel, like {"red": 255, "alpha": 255}.
    QJsonValue toJson() const { return static_cast<qint64>(value); }
    static ColorComponents fromJson(const QJsonValue& json);

    constexpr quint8 alpha() const { return value >> 24; }
    constexpr quint8 red() const { return value >> 16 & 0xFF; }
    constexpr quint8 green() const { return value >> 8 & 0xFF; }
    constexpr quint8 blue() const { return value & 0xFF; }
    constexpr ProportionF opacity() const { return ProportionF::fromByteValue(alpha()); }
    constexpr bool isTransparent() const { return alpha() == 0; }
    constexpr ColorComponents withAlpha(quint8 alpha) const { return {red(), green(), blue(), alpha}; }
    constexpr ColorComponents withOpacity(ProportionF opacity) const { return withAlpha(opacity.byteValue()); }
    // The inverted color, always opaque.
    constexpr ColorComponents compliment() const { return 0xFF000000 | ~value; }

    QString hexArgb() const;
    QString hexRgb() const { return hexArgb().mid(2); }

    constexpr bool operator==(const ColorComponents& other) const = default;

    QString toString() const;

private:
    [[noreturn]] static void throwNegative();
};

// Passes colors to QML as the type `color`.
template <> struct qml::Traits<ColorComponents> {
    static QVariant write(ColorComponents color);
    static ColorComponents read(QVariant value);
};

namespace ColorPalette {

inline constexpr ColorComponents beige = 0xFFF5F5DC;
inline constexpr ColorComponents black = 0xFF000000;
inline constexpr ColorComponents blue = 0xFF0000FF;
inline constexpr ColorComponents brownBag = 0xFFB29772;
inline constexpr ColorComponents butterPaper = 0xFFF5EBC4;
inline constexpr ColorComponents charcoal = 0xFF363636;
inline constexpr ColorComponents green = 0xFF00FF00;
inline constexpr ColorComponents lightGray = 0xFFD3D3D3;
inline constexpr ColorComponents notebookRule = 0xFFADD8E6;
inline constexpr ColorComponents orange = 0xFFFFCC00;
inline constexpr ColorComponents red = 0xFFFF0000;
inline constexpr ColorComponents transparent = 0x00000000;
inline constexpr ColorComponents white = 0xFFFFFFFF;
inline constexpr ColorComponents yellow = 0xFFFFFF00;

} // namespace ColorPalette
