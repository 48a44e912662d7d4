#include <presentation/pages/PaperNames.h>

#include <QLocale>
#include <QMetaEnum>

QString nameOf(PageType type)
{
    if (type == PageType::USLegal)
        return QStringLiteral("US Legal");
    if (type == PageType::USLetter)
        return QStringLiteral("US Letter");
    return QString::fromLatin1(QMetaEnum::fromType<PageType>().valueToKey(static_cast<int>(type)));
}

QString nameOf(const PaperSize& size, bool isMetric)
{
    const Dimensions sides = size.as(isMetric ? LengthUnit::Millimeters : LengthUnit::Inches);
    const auto length = [](double side) { return QLocale().toString(std::round(side * 10) / 10, 'g', 6); };
    return QStringLiteral("%1 - %2 x %3 %4")
        .arg(nameOf(size.type()), length(sides.width()), length(sides.height()),
            isMetric ? QStringLiteral("mm") : QStringLiteral("in"));
}
