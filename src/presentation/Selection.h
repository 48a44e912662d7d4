#pragma once

#include <framework/Guard.h>
#include <framework/NotifyBase.h>

#include <QStringList>

// What markup sees of a choice: the names of what is offered, and which of them is chosen.
class SelectionBase : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Selection)
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(QStringList names READ names NOTIFY namesChanged)
    Q_PROPERTY(QStringList icons READ icons NOTIFY namesChanged) // empty where words are enough
    Q_PROPERTY(int index READ index WRITE choose NOTIFY indexChanged) // -1: nothing
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)

public:
    const QStringList& names() const { return _names; }
    const QStringList& icons() const { return _icons; }
    int index() const { return _index; }
    QString name() const { return _names.value(_index); }
    void choose(int index);

    Q_SIGNAL void namesChanged();
    Q_SIGNAL void indexChanged();
    Q_SIGNAL void nameChanged();

protected:
    void offer(QStringList names, QStringList icons, int index);

private:
    QStringList _names;
    QStringList _icons;
    int _index = -1;
};

// One of several values, the first to begin with. Setting one that is not offered changes nothing.
template <class T> class Selection : public SelectionBase {
public:
    using Naming = std::function<QString(const T&)>;

    Selection(std::vector<T> options, Naming nameOf, Naming iconOf = nullptr)
        : _nameOf(std::move(nameOf)), _iconOf(std::move(iconOf))
    {
        setOptions(std::move(options));
    }

    const std::vector<T>& options() const { return _options; }
    const T& value() const { return _options.at(static_cast<std::size_t>(index())); }
    bool set(const T& value)
    {
        const auto found = std::ranges::find(_options, value);
        if (found != _options.end())
            choose(static_cast<int>(found - _options.begin()));
        return found != _options.end();
    }

    // The first of them is chosen.
    void setOptions(std::vector<T> options)
    {
        Guard::isTrue(!options.empty(), QStringLiteral("There must be something to choose."), "options");
        _options = std::move(options);
        QStringList names;
        QStringList icons;
        for (const T& option : _options) {
            names << _nameOf(option);
            if (_iconOf)
                icons << _iconOf(option);
        }
        offer(std::move(names), std::move(icons), 0);
    }

private:
    const Naming _nameOf;
    const Naming _iconOf;
    std::vector<T> _options;
};

// One line for one choice of a view model: SELECTION(PageOrientation, selectedOrientation) gives the choice and its
// name in markup. The constructor says what is offered.
// clang-format off
#define SELECTION(Type, name)                                                                                          \
    Q_PROPERTY(SelectionBase* name READ name##InMarkup CONSTANT)                                                       \
public:                                                                                                                \
    Selection<Type> name;                                                                                              \
private:                                                                                                               \
    SelectionBase* name##InMarkup() { return &name; }
// clang-format on
