#pragma once

#include <framework/Errors.h>
#include <framework/NotifyBase.h>

#include <memory>
#include <optional>
#include <QJSValue>
#include <QVariant>
#include <vector>

// Converts values between C++ and QML. In QML, a shared pointer to an object or its interface becomes a QObject
// pointer, an enumeration or a number class becomes a number, and a missing value becomes null. Specialize `Traits` for
// types that need a different conversion.
namespace qml {

// Class that represents a number, such as a thickness that cannot be negative.
template <class T>
concept Number = std::is_class_v<T> && std::is_convertible_v<T, double> && std::is_constructible_v<T, double>;

template <class T> struct Traits {
    static QVariant write(const T& value)
    {
        if constexpr (std::is_enum_v<T>)
            return QVariant::fromValue(static_cast<int>(value));
        else if constexpr (std::is_same_v<T, QVariant>)
            return value;
        else if constexpr (Number<T>)
            return static_cast<double>(value);
        else if constexpr (std::is_default_constructible_v<T> && std::is_copy_constructible_v<T>)
            return QVariant::fromValue(value);
        else
            return {}; // QML cannot use this type
    }
    static T read(QVariant value)
    {
        if constexpr (std::is_enum_v<T>)
            return static_cast<T>(Traits<int>::read(std::move(value)));
        else if constexpr (std::is_same_v<T, QVariant>)
            return value;
        else if constexpr (Number<T>)
            return T(Traits<double>::read(std::move(value)));
        else {
            if (!value.isValid() || value.isNull())
                return T{};
            const QString text = value.toString();
            if (!value.convert(QMetaType::fromType<T>()))
                throw ArgumentError(QStringLiteral("\"%1\" cannot be used as %2.")
                        .arg(text, QLatin1String(QMetaType::fromType<T>().name())));
            return value.value<T>();
        }
    }
};

template <class T> struct Traits<std::optional<T>> {
    static QVariant write(const std::optional<T>& value) { return value ? Traits<T>::write(*value) : QVariant(); }
    static std::optional<T> read(QVariant value)
    {
        if (!value.isValid() || value.isNull())
            return std::nullopt;
        return Traits<T>::read(std::move(value));
    }
};

template <class T> struct Traits<std::vector<T>> {
    static QVariant write(const std::vector<T>& values)
    {
        QVariantList list;
        for (const T& value : values)
            list.push_back(Traits<T>::write(value));
        return list;
    }
    static std::vector<T> read(const QVariant& value)
    {
        std::vector<T> values;
        for (const QVariant& item : value.toList())
            values.push_back(Traits<T>::read(item));
        return values;
    }
};

template <class T> struct Traits<std::shared_ptr<T>> {
    static QVariant write(const std::shared_ptr<T>& value)
    {
        if constexpr (std::is_polymorphic_v<T>)
            return QVariant::fromValue(const_cast<QObject*>(dynamic_cast<const QObject*>(value.get())));
        else
            return QVariant::fromValue(value);
    }
    // Returns the shared pointer that owns the object.
    static std::shared_ptr<T> read(QVariant value)
    {
        if constexpr (std::is_polymorphic_v<T>) {
            auto* object = qobject_cast<NotifyBase*>(value.value<QObject*>());
            return object ? std::dynamic_pointer_cast<T>(object->weak_from_this().lock()) : nullptr;
        } else
            return value.value<std::shared_ptr<T>>();
    }
};

template <class T> QVariant toVariant(const T& value)
{
    return Traits<T>::write(value);
}

// Converts null to the default value of the type. Throws if the value cannot be converted.
template <class T> T fromVariant(QVariant value)
{
    if (value.metaType() == QMetaType::fromType<QJSValue>())
        value = value.value<QJSValue>().toVariant();
    return Traits<T>::read(std::move(value));
}

} // namespace qml

// Like PROPERTY, but for a shared object, such as a child view model. QML gets the object itself, and cannot replace
// it. With DEPENDENT_PROPERTY, the child also follows the lifecycle of the view model.
// clang-format off
#define OBJECT_PROPERTY(Type, name, setter) OBJECT_PROPERTY_SET_BY(setProperty, Type, name, setter)
#define DEPENDENT_PROPERTY(Type, name, setter) OBJECT_PROPERTY_SET_BY(setDependent, Type, name, setter)
#define OBJECT_PROPERTY_SET_BY(set, Type, name, setter)                                                                \
    Q_PROPERTY(Type* name READ name##InQml NOTIFY name##Changed)                                                       \
public:                                                                                                                \
    const std::shared_ptr<Type>& name() const { return _##name; }                                                      \
    bool setter(std::shared_ptr<Type> value) { return set(_##name, std::move(value), {#name}); }                       \
    Q_SIGNAL void name##Changed();                                                                                     \
private:                                                                                                               \
    Type* name##InQml() const { return _##name.get(); }                                                                \
    std::shared_ptr<Type> _##name;
// clang-format on
