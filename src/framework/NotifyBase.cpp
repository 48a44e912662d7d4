#include <framework/Logger.h>
#include <framework/MadeByMarkup.h>
#include <framework/NotifyBase.h>
#include <framework/Threads.h>

#include <QMetaProperty>
#include <QQmlEngine>

namespace {

thread_local bool isNextMadeByMarkup = false;

} // namespace

MadeByMarkup::MadeByMarkup()
{
    isNextMadeByMarkup = true;
}

NotifyBase::NotifyBase()
{
    // Markup deletes objects that an invokable function returns, unless they belong to C++.
    if (!std::exchange(isNextMadeByMarkup, false))
        QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
}

void NotifyBase::notify(std::initializer_list<const char*> names)
{
    Q_ASSERT_X(isOnUiThread(), metaObject()->className(), "What others watch changes on the UI thread only.");
    for (const char* name : names) {
        const auto property = metaObject()->property(metaObject()->indexOfProperty(name));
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
