#include <framework/Logger.h>
#include <framework/NotifyBase.h>
#include <framework/Threads.h>

#include <QMetaProperty>
#include <QQmlEngine>

NotifyBase::NotifyBase(Owner owner)
{
    // Markup deletes objects that an invokable function returns, unless they belong to C++. Of those that it creates it
    // knows already, and would forget it here.
    if (owner == Owner::Cpp)
        QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
}

void NotifyBase::notify(std::initializer_list<const char*> names)
{
    Q_ASSERT_X(isOnUiThread(), metaObject()->className(), "What others watch changes on the UI thread only.");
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
        // Only the name: the value may be a password.
        Logger::write(std::current_exception(), true, QString::fromLatin1(*names.begin()));
    }
}
