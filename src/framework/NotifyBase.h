#pragma once

#include <framework/Event.h>
#include <framework/Failures.h>
#include <framework/SameValue.h>

#include <initializer_list>
#include <memory>
#include <QObject>
#include <QtQml/qqmlregistration.h>

// Qt 6.8 marks types with `constexpr` functions, which clang refuses in a class with virtual bases: the same without.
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

// The base of everything that markup binds to or that others watch. A property that changes is announced by its name:
// to C++ through `propertyChanged`, to markup through the property's notify signal.
// Subclasses share themselves through this base (see sharedFrom) and never repeat std::enable_shared_from_this.
class NotifyBase : public QObject, public std::enable_shared_from_this<NotifyBase> {
    Q_OBJECT
    QML_ANONYMOUS

public:
    // Who deletes the object: its shared pointers, or the markup that created it.
    enum class Owner { Cpp, Markup };

    explicit NotifyBase(Owner owner = Owner::Cpp);

    Event<const QString&> propertyChanged;

protected:
    // Announces properties, stored or computed, in this order. A failing subscriber ends it and reaches the caller.
    void notify(std::initializer_list<const char*> names);

    // Stores a value that differs, and announces it together with the properties that follow from it. The value stays
    // stored when a subscriber fails; that failure is logged, not thrown.
    template <class T> bool setProperty(T& field, T value, std::initializer_list<const char*> names)
    {
        if (isSameValue(field, value))
            return false;
        field = std::move(value);
        notifyGuarded(names);
        return true;
    }

    // As notify; a subscriber's failure is logged.
    void notifyGuarded(std::initializer_list<const char*> names) noexcept;
};

// What a member coroutine holds while it runs: const auto self = sharedFrom(this);
// Null for an object that nobody shares, such as one that markup created.
template <class T> std::shared_ptr<T> sharedFrom(T* object)
{
    return std::static_pointer_cast<T>(object->weak_from_this().lock());
}

// One line for one property of a view model: PROPERTY(int, pageCount, setPageCount) gives the field _pageCount, its
// reader, its comparing setter, its change signal, and the name `pageCount` in markup.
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
