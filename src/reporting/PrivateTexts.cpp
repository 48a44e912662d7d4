#include <reporting/PrivateTexts.h>

#include <QRegularExpression>

QString withoutPrivateTexts(QString line)
{
    constexpr auto all = QRegularExpression::DotMatchesEverythingOption;
    // From the first to the last quotation mark, because names may contain some, too. Ignores apostrophes in words. The
    // same mark begins a quotation in one language and ends it in another, and error messages may be translated.
    static const QRegularExpression quoted(QStringLiteral(R"((?<!\w)['"“”„‘’‚«»‹›].*['"“”„‘’‚«»‹›](?!\w))"), all);
    static const QRegularExpression path(QStringLiteral(R"((?<![\w/.])(?:\w+:/*|~)?/[^\s/].*)"), all);
    static const QRegularExpression title(QStringLiteral("(?<=Title:).*(?= with )"), all);
    return line.replace(title, QStringLiteral("…"))
        .replace(quoted, QStringLiteral("…"))
        .replace(path, QStringLiteral("…"));
}
