#pragma once

#include <framework/MarkupValue.h>

// What markup sees of an observable value that it may only read: the property `value`.
class ObservableReadOnlyBase : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(ObservableReadOnly)
    QML_UNCREATABLE("Belongs to the program's state.")
    Q_PROPERTY(QVariant value READ toVariant NOTIFY valueChanged)

public:
    virtual QVariant toVariant() const = 0;

    Q_SIGNAL void valueChanged();
};

// What markup sees of an observable value that it may also write.
class ObservableBase : public ObservableReadOnlyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Observable)
    QML_UNCREATABLE("Belongs to the program's state.")
    Q_PROPERTY(QVariant value READ toVariant WRITE writeFromMarkup NOTIFY valueChanged)

public:
    virtual void setVariant(const QVariant& value) = 0;

private:
    void writeFromMarkup(const QVariant& value) noexcept;
};

// Observable<int> is a value that others watch. Observable<Owner, int> also remembers whose value it is, and tells it.
template <class... T> class Observable;

// Writing an equal value does nothing; a change is announced at once, on the writer's thread, to markup first and then
// to `changed` with the old and the new value. A listener that fails ends that, and its failure reaches the writer.
template <class TValue> class Observable<TValue> : public ObservableBase {
public:
    explicit Observable(TValue value = {}) : _value(std::move(value)) { }

    const TValue& value() const { return _value; }

    // True when the value changed.
    bool set(TValue value)
    {
        if (isSameValue(_value, value))
            return false;
        const TValue old = std::exchange(_value, value);
        notifyGuarded({"value"});
        onValueChanged(old, value); // not the member: a listener may write again
        return true;
    }

    // Tells the handler the current value now (the old one being the type's default), and every change from then on.
    Subscription attachAndNotify(std::function<void(const TValue&, const TValue&)> handler) const
    {
        handler(TValue{}, _value);
        return changed.subscribe(std::move(handler));
    }

    QVariant toVariant() const override { return markup::toVariant(_value); }
    void setVariant(const QVariant& value) override { set(markup::fromVariant<TValue>(value)); }

    Event<const TValue&, const TValue&> changed;

protected:
    virtual void onValueChanged(const TValue& old, const TValue& now) { changed(old, now); }

private:
    TValue _value;
};

// The sender form: its `changed` tells the owner first. The owner outlives its value, or is absent.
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

// The face of a value that only its owner writes. The owner declares the value first and its face right behind it:
//     Observable<ContextDoc, bool> _isSaving{this};
//     ObservableReadOnly<ContextDoc, bool> isSaving{_isSaving};
// So the face's listeners hear a change before all others that listen to the value's sender form.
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

    QVariant toVariant() const override { return markup::toVariant(value()); }

    Event<TSender*, const TValue&, const TValue&> changed;

private:
    Observable<TSender, TValue>& _source;
    Subscription _subscription;
};

// One line for one observable value of a view model: OBSERVABLE(double, scale, 1.0) gives the value and its name in
// markup, which reads and writes `scale.value`.
// clang-format off
#define OBSERVABLE(Type, name, ...)                                                                                    \
    Q_PROPERTY(ObservableBase* name READ name##InMarkup CONSTANT)                                                      \
public:                                                                                                                \
    Observable<Type> name{__VA_ARGS__};                                                                                \
private:                                                                                                               \
    ObservableBase* name##InMarkup() { return &name; }
// clang-format on
