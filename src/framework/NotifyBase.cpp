#include <framework/NotifyBase.h>

#include <QMetaProperty>
#include <QQmlEngine>

NotifyBase::NotifyBase()
{
    // Markup deletes objects that an invokable function returns, unless they belong to C++.
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
}

void NotifyBase::notify(std::initializer_list<const char*> names)
{
    for (const char* name : names) {
        const auto property = metaObject()->property(metaObject()->indexOfProperty(name));
        if (property.hasNotifySignal())
            property.notifySignal().invoke(this, Qt::DirectConnection);
        propertyChanged(QString::fromLatin1(name));
    }
}

void NotifyBase::notifyGuarded(std::initializer_list<const char*> names) noexcept
{
    runGuarded([&] { notify(names); });
}
