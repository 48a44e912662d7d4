#pragma once

#include <framework/NotifyBase.h>

#include <memory>
#include <QVariant>

// What markup sees of an observable value: the property `value`.
class ObservableBase : public NotifyBase {
    Q_OBJECT
    Q_PROPERTY(QVariant value READ toVariant WRITE setVariant NOTIFY valueChanged)

public:
    virtual QVariant toVariant() const = 0;
    virtual void setVariant(const QVariant& value) = 0;

    Q_SIGNAL void valueChanged();
};

namespace observable_detail {

template <class T> struct IsSharedObject : std::false_type { };
template <class T> struct IsSharedObject<std::shared_ptr<T>> : std::is_base_of<QObject, T> { };

// Objects reach markup as plain QObject pointers, enumerations as numbers.
template <class T> QVariant toVariant(const T& value)
{
    if constexpr (IsSharedObject<T>::value)
        return QVariant::fromValue<QObject*>(value.get());
    else if constexpr (std::is_enum_v<T>)
        return static_cast<int>(value);
    else
        return QVariant::fromValue(value);
}

template <class T> T fromVariant(const QVariant& value)
{
    if constexpr (std::is_enum_v<T>)
        return static_cast<T>(value.toInt());
    else
        return value.value<T>();
}

} // namespace observable_detail

// A value that others watch. Writing an equal value does nothing; a change is announced at once, on the writer's
// thread, to markup first and then to `changed` with the old and the new value.
template <class T> class Observable : public ObservableBase {
public:
    explicit Observable(T value = {}) : _value(std::move(value)) { }

    const T& value() const { return _value; }

    // True when the value changed.
    bool set(T value)
    {
        const T old = _value;
        if (!setProperty(_value, std::move(value), {"value"}))
            return false;
        changed(old, _value);
        return true;
    }

    // Tells the handler the current value now (the old one being the type's default), and every change from then on.
    Subscription attachAndNotify(std::function<void(const T&, const T&)> handler)
    {
        handler(T{}, _value);
        return changed.subscribe(std::move(handler));
    }

    QVariant toVariant() const override { return observable_detail::toVariant(_value); }
    void setVariant(const QVariant& value) override
    {
        if constexpr (!observable_detail::IsSharedObject<T>::value)
            set(observable_detail::fromVariant<T>(value));
    }

    Event<const T&, const T&> changed;

private:
    T _value;
};
