#include <framework/Logger.h>
#include <framework/NotifyBase.h>
#include <framework/Threads.h>

#include <QMetaProperty>
#include <QQmlEngine>

NotifyBase::NotifyBase(Owner owner)
{
    // QML deletes objects that a Q_INVOKABLE function returns, unless they are marked as owned by C++. Objects that QML
    // has created must not be marked, because QML has to delete them.
    if (owner == Owner::Cpp)
        QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
}

void NotifyBase::notify(std::initializer_list<const char*> names)
{
    Q_ASSERT_X(isOnUiThread(), metaObject()->className(), "Properties may only be changed on the UI thread.");
    for (const char* name : names) {
        const auto property = metaObject()->property(metaObject()->indexOfProperty(name));
        Q_ASSERT_X(property.isValid(), metaObject()->className(), name);
        if (property.hasNotifySignal())
            property.notifySignal().invoke(this, Qt::DirectConnection);
        propertyChanged(QString::fromLatin1(name));
    }
}

void NotifyBase::notifyGuarded(std::initializer_list<const char*> names) noexcept
{
    try {
        notify(names);
    } catch (...) {
        // Logs only the name, because the value may be a password.
        Logger::write(std::current_exception(), true, QString::fromLatin1(*names.begin()));
    }
}
