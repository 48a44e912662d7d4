#include <geometry/LocalNumbers.h>

#include <QLocale>

namespace {

QLocale ungroupedLocale()
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale;
}

} // namespace

QString localNumber(double value)
{
    return ungroupedLocale().toString(value, 'g', QLocale::FloatingPointShortest);
}

QString localNumber(double value, int decimals)
{
    return ungroupedLocale().toString(value, 'f', decimals);
}
