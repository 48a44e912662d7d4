#pragma once

#include <framework/Event.h>
#include <framework/Failures.h>
#include <framework/SameValue.h>

#include <initializer_list>
#include <memory>
#include <QObject>
#include <QtQml/qqmlregistration.h>

// Redefines two macros of Qt 6.8 without `constexpr`, because clang rejects `constexpr` functions in a class with
// virtual bases.
// clang-format off
#undef QML_ANONYMOUS
#undef QML_UNCREATABLE
#define QML_ANONYMOUS                                                                                                  \
    Q_CLASSINFO("QML.Element", "anonymous")                                                                            \
    QML_MARK(QmlIsAnonymous, qt_qmlMarker_anonymous)
#define QML_UNCREATABLE(reason)                                                                                        \
    Q_CLASSINFO("QML.Creatable", "false")                                                                              \
    Q_CLASSINFO("QML.UncreatableReason", reason)                                                                       \
    QML_MARK(QmlIsUncreatable, qt_qmlMarker_uncreatable)
#define QML_MARK(Flag, marker)                                                                                         \
public:                                                                                                                \
    enum class Flag { yes = true };                                                                                    \
    void marker() { }                                                                                                  \
private:
// clang-format on

// Base class of objects that QML binds to or that C++ code observes. Changes of a property are reported by its name: to
// C++ with `propertyChanged`, and to QML with the notify signal of the property. Subclasses must not inherit
// std::enable_shared_from_this again; use `sharedFrom` there.
class NotifyBase : public QObject, public std::enable_shared_from_this<NotifyBase> {
    Q_OBJECT
    QML_ANONYMOUS

public:
    // Who deletes the object: its shared pointers, or QML, which has created it.
    enum class Owner { Cpp, Qml };

    explicit NotifyBase(Owner owner = Owner::Cpp);

    Event<const QString&> propertyChanged;

protected:
    // Reports changes of the properties `names`, in this order. If a subscriber throws, the rest is skipped, and the
    // exception reaches the caller.
    void notify(std::initializer_list<const char*> names);

    // Stores a value if it differs, and reports the change of all properties in `names`: this one, and those that
    // depend on it. If a subscriber fails, the value is kept, and the failure is logged instead of thrown.
    template <class T> bool setProperty(T& field, T value, std::initializer_list<const char*> names)
    {
        if (isSameValue(field, value))
            return false;
        field = std::move(value);
        notifyGuarded(names);
        return true;
    }

    // Like `notify`, but logs the failure of a subscriber instead of throwing it.
    void notifyGuarded(std::initializer_list<const char*> names) noexcept;
};

// Returns a shared pointer to the object. A member coroutine starts with it, so that the object lives until the
// coroutine ends:
//     const auto self = sharedFrom(this);
// Returns null if no shared pointer owns the object, for example because QML has created it.
template <class T> std::shared_ptr<T> sharedFrom(T* object)
{
    return std::static_pointer_cast<T>(object->weak_from_this().lock());
}

// Declares a property of a view model. PROPERTY(int, pageCount, setPageCount) adds the field _pageCount, its getter, a
// setter that ignores equal values, the notify signal, and the QML property `pageCount`.
// clang-format off
#define PROPERTY(Type, name, setter, ...)                                                                              \
    Q_PROPERTY(Type name READ name WRITE setter NOTIFY name##Changed)                                                  \
public:                                                                                                                \
    Type name() const { return _##name; }                                                                              \
    bool setter(Type value) { return setProperty(_##name, std::move(value), {#name}); }                                \
    Q_SIGNAL void name##Changed();                                                                                     \
private:                                                                                                               \
    Type _##name{__VA_ARGS__};
// clang-format on
