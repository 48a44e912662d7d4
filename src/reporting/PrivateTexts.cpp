#include <reporting/PrivateTexts.h>

#include <QRegularExpression>

QString withoutPrivateTexts(QString line)
{
    constexpr auto all = QRegularExpression::DotMatchesEverythingOption;
    // From the first mark to the last one, for names can hold some as well; those within words are no such marks.
    static const QRegularExpression quoted(QStringLiteral(R"((?<!\w)['"“‘«].*['"”’»](?!\w))"), all);
    static const QRegularExpression path(QStringLiteral(R"((?<![\w/.])(?:file:|~)?/[^\s/].*)"), all);
    static const QRegularExpression title(QStringLiteral("(?<=Title:).*(?= with )"), all);
    return line.replace(title, QStringLiteral("…"))
        .replace(quoted, QStringLiteral("…"))
        .replace(path, QStringLiteral("…"));
}
