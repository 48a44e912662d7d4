#pragma once

#include <framework/QmlValue.h>

// QML interface of a read-only observable value, with the property `value`.
class ObservableReadOnlyBase : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(ObservableReadOnly)
    QML_UNCREATABLE("Belongs to the program's state.")
    Q_PROPERTY(QVariant value READ toVariant NOTIFY valueChanged)

public:
    virtual QVariant toVariant() const = 0;

    Q_SIGNAL void valueChanged();
};

// QML interface of an observable value that QML can also change.
class ObservableBase : public ObservableReadOnlyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Observable)
    QML_UNCREATABLE("Belongs to the program's state.")
    Q_PROPERTY(QVariant value READ toVariant WRITE setFromQml NOTIFY valueChanged)

public:
    virtual void setVariant(const QVariant& value) = 0;

private:
    void setFromQml(const QVariant& value) noexcept;
};

// `Observable<int>` is a value whose changes can be observed. `Observable<Owner, int>` also passes its owner to the
// handlers.
template <class... T> class Observable;

// Setting an equal value does nothing. Changes are reported immediately, on the calling thread: first to QML, then to
// the subscribers of `changed`, with the old and the new value. If a subscriber of `changed` throws, the others are
// skipped, and the exception reaches the caller of `set`.
template <class TValue> class Observable<TValue> : public ObservableBase {
public:
    explicit Observable(TValue value = {}) : _value(std::move(value)) { }

    const TValue& value() const { return _value; }

    // Returns whether the value has changed.
    bool set(TValue value)
    {
        if (isSameValue(_value, value))
            return false;
        const TValue old = std::exchange(_value, value);
        notifyGuarded({"value"});
        onValueChanged(old, value); // not `_value`, because a subscriber may have changed it again
        return true;
    }

    // Calls the handler immediately, with a default value as the old one, and then for every change.
    Subscription attachAndNotify(std::function<void(const TValue&, const TValue&)> handler) const
    {
        handler(TValue{}, _value);
        return changed.subscribe(std::move(handler));
    }

    QVariant toVariant() const override { return qml::toVariant(_value); }
    void setVariant(const QVariant& value) override { set(qml::fromVariant<TValue>(value)); }

    Event<const TValue&, const TValue&> changed;

protected:
    virtual void onValueChanged(const TValue& old, const TValue& now) { changed(old, now); }

private:
    TValue _value;
};

// Observable value whose `changed` event passes the owner as the first argument. The owner must outlive the value, or
// be null.
template <class TSender, class TValue> class Observable<TSender, TValue> : public Observable<TValue> {
public:
    using Handler = std::function<void(TSender*, const TValue&, const TValue&)>;

    explicit Observable(TSender* sender, TValue value = {}) : Observable<TValue>(std::move(value)), _sender(sender) { }

    TSender* sender() const { return _sender; }

    Subscription attachAndNotify(Handler handler) const
    {
        handler(_sender, TValue{}, this->value());
        return changed.subscribe(std::move(handler));
    }

    Event<TSender*, const TValue&, const TValue&> changed;

protected:
    void onValueChanged(const TValue& old, const TValue& now) override
    {
        Observable<TValue>::onValueChanged(old, now);
        changed(_sender, old, now);
    }

private:
    TSender* _sender;
};

// Read-only access to a value that only its owner can change. The owner declares the value first, and this object right
// after it:
//     Observable<ContextDoc, bool> _isSaving{this};
//     ObservableReadOnly<ContextDoc, bool> isSaving{_isSaving};
// In this order, subscribers of `isSaving` are notified before those of `_isSaving.changed`.
template <class TSender, class TValue> class ObservableReadOnly : public ObservableReadOnlyBase {
public:
    using Handler = typename Observable<TSender, TValue>::Handler;

    explicit ObservableReadOnly(Observable<TSender, TValue>& source)
        : _source(source),
          _subscription(source.changed.subscribe([this](TSender* sender, const TValue& old, const TValue& now) {
              notify({"value"});
              changed(sender, old, now);
          }))
    {
    }

    const TValue& value() const { return _source.value(); }

    Subscription attachAndNotify(Handler handler) const
    {
        handler(_source.sender(), TValue{}, value());
        return changed.subscribe(std::move(handler));
    }

    QVariant toVariant() const override { return qml::toVariant(value()); }

    Event<TSender*, const TValue&, const TValue&> changed;

private:
    Observable<TSender, TValue>& _source;
    Subscription _subscription;
};

// Declares an observable value of a view model: OBSERVABLE(double, scale, 1.0). QML reads and writes it as
// `scale.value`.
// clang-format off
#define OBSERVABLE(Type, name, ...)                                                                                    \
    Q_PROPERTY(ObservableBase* name READ name##InQml CONSTANT)                                                         \
public:                                                                                                                \
    Observable<Type> name{__VA_ARGS__};                                                                                \
private:                                                                                                               \
    ObservableBase* name##InQml() { return &name; }
// clang-format on
