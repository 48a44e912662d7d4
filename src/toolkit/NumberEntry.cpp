#include <toolkit/NumberEntry.h>

#include <cmath>
#include <QLocale>

namespace {

// Removes spaces, and replaces digits of other scripts, such as Persian ones or full-width Japanese ones, with ASCII
// digits.
QString plain(QString text)
{
    text.removeIf([](QChar character) { return character.isSpace(); });
    for (QChar& character : text)
        if (character.isDigit())
            character = QChar(u'0' + character.digitValue());
    return text;
}

// Accepts a point, a comma or an Arabic decimal separator in any locale, unless the locale reads it as a thousands
// separator, as in "1,500".
double parseFraction(QString text, bool& isNumber)
{
    const double number = QLocale().toDouble(text, &isNumber);
    return isNumber && !text.startsWith(u'0')
        ? number
        : QLocale::c().toDouble(text.replace(u',', u'.').replace(u'٫', u'.'), &isNumber);
}

std::optional<double> parse(const QString& text, bool isWhole)
{
    bool isNumber = false;
    const double number = isWhole ? double(QLocale().toLongLong(text, &isNumber)) : parseFraction(text, isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

} // namespace

QString NumberEntry::type(const QString& text)
{
    const QString typed = plain(text);
    if (typed.isEmpty() || typed == u'-' || typed == u'+')
        return typed;
    const auto number = parse(typed, true);
    if (!number)
        return print(value);
    if (canGrow(*number))
        return typed;
    const double limited = std::clamp(*number, from, to);
    apply(limited);
    return print(limited); // not `value`, because the receiver of `edited` may update that later
}

QString NumberEntry::leave(const QString& text)
{
    return apply(std::clamp(parse(plain(text), true).value_or(value), from, to));
}

QString NumberEntry::step(const QString& text, int by)
{
    return apply(std::clamp(parse(plain(text), true).value_or(value) + by, from, to));
}

QString NumberEntry::commit(const QString& text)
{
    const auto number = read(text);
    if (!number)
        return print(value);
    if (*number < from || *number > to)
        return print(std::clamp(*number, from, to));
    return apply(*number);
}

QString NumberEntry::print(double number)
{
    if (std::isnan(number))
        return QStringLiteral("–");
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(number, 'f', QLocale::FloatingPointShortest);
}

std::optional<double> NumberEntry::read(const QString& text)
{
    return parse(plain(text), false);
}

QString NumberEntry::apply(double number)
{
    if (number != value)
        Q_EMIT edited(number);
    return print(value); // not `number`, because the receiver of `edited` may have stored a different one
}

// Whether typing more digits can lead to a number within the bounds. For example, 4 can become 45.
bool NumberEntry::canGrow(double number) const
{
    const bool isTooSmall = number > 0 && number < from;
    const bool isTooLarge = number < 0 && number > to;
    if (!isTooSmall && !isTooLarge)
        return false;
    const double nearBound = isTooSmall ? from : -to;
    const double farBound = isTooSmall ? to : -from;
    double least = std::abs(number);
    double most = least;
    while (most < nearBound) {
        least *= 10;
        most = most * 10 + 9;
    }
    return least <= farBound;
}
