#include <platform/NotificationXml.h>

#include <QXmlStreamReader>

QString NotificationXml::escaped(const QString& text)
{
    return text.toHtmlEscaped().replace(u'\'', QStringLiteral("&apos;"));
}

QString NotificationXml::image(const QString& source, const QString& alternative)
{
    const auto alt = alternative.isEmpty() ? QString() : QStringLiteral(" alt='%1'").arg(escaped(alternative));
    return QStringLiteral("<image id='1' src='") + escaped(source) + u'\'' + alt + QStringLiteral("/>");
}

QString NotificationXml::texts(const std::vector<QString>& texts)
{
    QString elements;
    int id = 0;
    for (const auto& text : texts) {
        ++id;
        if (!text.trimmed().isEmpty())
            elements += QStringLiteral("<text id='") + QString::number(id) + QStringLiteral("'>") + escaped(text)
                + QStringLiteral("</text>");
    }
    return elements;
}

NotificationXml::Notification NotificationXml::read(const QString& document)
{
    Notification notification;
    QXmlStreamReader xml(document);
    int bindingCount = 0;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        const auto name = xml.name();
        if (name == u"binding")
            ++bindingCount;
        else if (name == u"toast")
            notification.isLong = xml.attributes().value(QStringLiteral("duration")) == u"long";
        else if (name == u"audio")
            notification.isSilent = xml.attributes().value(QStringLiteral("silent")) == u"true";
        else if (name == u"image" && bindingCount == 1)
            notification.image = xml.attributes().value(QStringLiteral("src")).toString();
        else if (name == u"text" && bindingCount == 1)
            notification.texts.push_back(xml.readElementText());
    }
    return notification;
}
