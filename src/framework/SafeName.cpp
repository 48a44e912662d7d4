#include <framework/SafeName.h>

namespace {

constexpr qsizetype maximumBytes = 200;

// Shortens the name to `maximumBytes` in UTF-8, but keeps its extension. Does not split surrogate pairs.
QString shortened(const QString& name)
{
    const auto dot = name.lastIndexOf(u'.');
    const auto extension = dot > 0 && name.size() - dot <= 10 ? name.sliced(dot) : QString();
    auto stem = name.chopped(extension.size());
    while ((stem + extension).toUtf8().size() > maximumBytes)
        stem.chop(stem.back().isLowSurrogate() ? 2 : 1);
    return stem.trimmed() + extension;
}

} // namespace

QString withoutPdfExtension(const QString& name)
{
    const QString extension = QStringLiteral(".pdf");
    return name.endsWith(extension, Qt::CaseInsensitive) ? name.chopped(extension.size()) : name;
}

QString safeFileName(const QString& text, const QString& fallback)
{
    static const auto refused = QStringLiteral("/\\:*?\"<>|");
    QString name;
    for (const auto c : text)
        name += refused.contains(c) ? QChar(u'_') : c.category() == QChar::Other_Control ? QChar(u' ') : c;
    name = name.simplified();

    const auto isPadding = [](QChar c) { return c == u'.' || c == u' '; };
    while (!name.isEmpty() && isPadding(name.front()))
        name.remove(0, 1);
    while (!name.isEmpty() && isPadding(name.back()))
        name.chop(1);
    return name.isEmpty() ? fallback : shortened(name);
}
