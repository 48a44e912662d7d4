#pragma once

#include <memory>
#include <QObject>
#include <QThread>

// Makes an object with identity. Whoever lets go of it last, on whatever thread: a QObject is destroyed on its own.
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
