#pragma once

#include <memory>
#include <QObject>
#include <QThread>

// Creates a shared object. If it is a QObject, it is deleted on its own thread, whichever thread releases the last
// reference.
template <class T, class... A> std::shared_ptr<T> makeShared(A&&... arguments)
{
    if constexpr (!std::is_base_of_v<QObject, T>)
        return std::make_shared<T>(std::forward<A>(arguments)...);
    else
        return std::shared_ptr<T>(new T(std::forward<A>(arguments)...), [](T* object) {
            if (object->thread() && object->thread() != QThread::currentThread())
                object->deleteLater();
            else
                delete object;
        });
}
