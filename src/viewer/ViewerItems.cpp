#include <viewer/ViewerItems.h>

#include <framework/Errors.h>
#include <framework/Logger.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>

std::unique_ptr<QQuickItem> createItem(const QQuickItem& viewer, const char* file, const QVariantMap& properties)
{
    QQmlEngine* const engine = qmlEngine(&viewer);
    if (!engine) {
        Logger::write(SeverityLevel::Warning, QStringLiteral("A viewer without markup shows no %1.").arg(file));
        return nullptr;
    }
    QQmlComponent component(engine, QUrl(QStringLiteral("qrc:/qt/qml/Quillmark/Viewer/") + QString::fromLatin1(file)));
    if (!component.isReady()) // otherwise Qt would crash below
        throw InvalidOperationError(component.errorString());
    std::unique_ptr<QQuickItem> item(qobject_cast<QQuickItem*>(component.createWithInitialProperties(properties)));
    if (!item)
        throw InvalidOperationError(component.errorString());
    QQmlEngine::setObjectOwnership(item.get(), QQmlEngine::CppOwnership);
    return item;
}
