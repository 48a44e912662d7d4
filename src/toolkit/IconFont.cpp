#include <toolkit/IconFont.h>

#include <QFontDatabase>

QString IconFont::family()
{
    static const int font =
        QFontDatabase::addApplicationFont(QStringLiteral(":/qt/qml/Quillmark/Toolkit/controls/phosphor.ttf"));
    return QFontDatabase::applicationFontFamilies(font).value(0);
}
