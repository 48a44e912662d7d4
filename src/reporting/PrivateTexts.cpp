#include <reporting/PrivateTexts.h>

#include <QRegularExpression>

QString withoutPrivateTexts(QString line)
{
    constexpr auto all = QRegularExpression::DotMatchesEverythingOption;
    // Matches everything from the first to the last quotation mark, because names may contain quotation marks, too.
    // Ignores apostrophes in words. Each mark may begin or end a quotation, because that depends on the language of the
    // message.
    static const QRegularExpression quoted(QStringLiteral(R"((?<!\w)['"“”„‘’‚«»‹›].*['"“”„‘’‚«»‹›](?!\w))"), all);
    static const QRegularExpression path(QStringLiteral(R"((?<![\w/.])(?:\w+:/*|~)?/[^\s/].*)"), all);
    static const QRegularExpression title(QStringLiteral("(?<=Title:).*(?= with )"), all);
    return line.replace(title, QStringLiteral("…"))
        .replace(quoted, QStringLiteral("…"))
        .replace(path, QStringLiteral("…"));
}
