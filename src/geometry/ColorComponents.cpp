#include <geometry/ColorComponents.h>

#include <framework/Errors.h>

#include <algorithm>
#include <QJsonObject>
#include <QRandomGenerator>

namespace {

// Rounds to an integer, and throws if it is not from 0 to `max`.
quint32 wholeNumber(const QJsonValue& json, quint32 max)
{
    const double number = std::nearbyint(json.toDouble(-1));
    if (!(number >= 0 && number <= max))
        throw FormatError(QStringLiteral("A color needs numbers from 0 to %1.").arg(max));
    return static_cast<quint32>(number);
}

ColorComponents fromChannels(const QJsonObject& json)
{
    constexpr std::pair<QStringView, int> channels[] = {{u"alpha", 24}, {u"red", 16}, {u"green", 8}, {u"blue", 0}};
    ColorComponents color;
    for (auto member = json.begin(); member != json.end(); ++member)
        for (const auto& [name, shift] : channels)
            if (name.compare(member.key(), Qt::CaseInsensitive) == 0)
                color.value |= wholeNumber(member.value(), 255) << shift;
    return color;
}

} // namespace

ColorComponents ColorComponents::random(ProportionF opacity)
{
    return ColorComponents(QRandomGenerator::global()->generate()).withOpacity(opacity);
}

ColorComponents ColorComponents::fromHSV(double hue, double saturation, double value)
{
    Guard::isTrue(std::isfinite(hue), QStringLiteral("Must be a finite number."), "hue");
    if (value <= 0)
        return ColorPalette::black;
    if (saturation <= 0)
        return fromValues(value, value, value);

    const double sixth = std::fmod(std::fmod(hue, 360) + 360, 360) / 60;
    const double rest = sixth - std::floor(sixth);
    const double p = value * (1 - saturation);
    const double q = value * (1 - saturation * rest);
    const double t = value * (1 - saturation * (1 - rest));
    switch (static_cast<int>(sixth)) {
    case 0:
        return fromValues(value, t, p);
    case 1:
        return fromValues(q, value, p);
    case 2:
        return fromValues(p, value, t);
    case 3:
        return fromValues(p, q, value);
    case 4:
        return fromValues(t, p, value);
    default:
        return fromValues(value, p, q);
    }
}

ColorComponents ColorComponents::fromHex(const QString& hex)
{
    Guard::isNotNullOrEmpty(hex, "hex");
    QStringView digits = hex;
    if (digits.startsWith(u'#'))
        digits = digits.mid(1);
    else if (digits.startsWith(u"0x"))
        digits = digits.mid(2);

    // QStringView::toUInt would also accept spaces and a second "0x".
    const bool hasOnlyDigits =
        std::ranges::all_of(digits, [](QChar digit) { return QStringView(u"0123456789ABCDEFabcdef").contains(digit); });
    bool isNumber = false;
    const ColorComponents color = digits.toUInt(&isNumber, 16);
    if (!hasOnlyDigits || !isNumber)
        throw FormatError(QStringLiteral("'%1' is not a color like #FF0000.").arg(hex));
    return digits.size() == 6 ? color.withAlpha(255) : color;
}

ColorComponents ColorComponents::fromHexOrDefault(const QString& hex, ColorComponents defaultValue)
{
    try {
        return fromHex(hex);
    } catch (const Error&) {
        return defaultValue;
    }
}

ColorComponents ColorComponents::fromJson(const QJsonValue& json)
{
    if (json.isDouble())
        return wholeNumber(json, 0xFFFFFFFF);
    if (json.isObject())
        return fromChannels(json.toObject());
    return fromHexOrDefault(json.toString());
}

QString ColorComponents::hexArgb() const
{
    return QStringLiteral("%1").arg(value, 8, 16, QChar(u'0')).toUpper();
}

QString ColorComponents::toString() const
{
    return QStringLiteral("ColorComponents (%1, %2)").arg(value).arg(hexArgb());
}

QVariant qml::Traits<ColorComponents>::write(ColorComponents color)
{
    QVariant value(QString(u'#' + color.hexArgb()));
    value.convert(QMetaType(QMetaType::QColor));
    return value;
}

ColorComponents qml::Traits<ColorComponents>::read(QVariant value)
{
    if (!value.isValid() || value.isNull())
        return {};
    const QString text = value.toString();
    if (!value.convert(QMetaType(QMetaType::QColor)))
        throw ArgumentError(QStringLiteral("\"%1\" cannot be used as a color.").arg(text));
    return ColorComponents::fromHex(value.toString());
}

void ColorComponents::throwNegative()
{
    throw ArgumentOutOfRangeError(
        QStringLiteral("number"), QStringLiteral("Unable to cast a negative Int64 value to ColorComponents."));
}
