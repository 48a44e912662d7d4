#pragma once

#include <framework/Guard.h>
#include <framework/NotifyBase.h>

#include <QStringList>

// The part of `Selection` that QML can access: the names of the options, and which one is selected.
class SelectionBase : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Selection)
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(QStringList names READ names NOTIFY namesChanged)
    Q_PROPERTY(QStringList icons READ icons NOTIFY namesChanged) // empty if the options have no icons
    Q_PROPERTY(int index READ index WRITE setIndex NOTIFY indexChanged) // -1 if nothing is selected
    Q_PROPERTY(QString name READ name NOTIFY nameChanged)

public:
    const QStringList& names() const { return _names; }
    const QStringList& icons() const { return _icons; }
    int index() const { return _index; }
    QString name() const { return _names.value(_index); }
    void setIndex(int index);

    Q_SIGNAL void namesChanged();
    Q_SIGNAL void indexChanged();
    Q_SIGNAL void nameChanged();

protected:
    void setChoices(QStringList names, QStringList icons, int index);

private:
    QStringList _names;
    QStringList _icons;
    int _index = -1;
};

// A selection of one of several options, initially the first one. `set` ignores values that are not among the options.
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
            setIndex(static_cast<int>(found - _options.begin()));
        return found != _options.end();
    }

    // Replaces the options, and selects the first one.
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
        setChoices(std::move(names), std::move(icons), 0);
    }

private:
    const Naming _nameOf;
    const Naming _iconOf;
    std::vector<T> _options;
};

// Declares a `Selection` as a member of a view model, and as a QML property of the same name:
// SELECTION(PageOrientation, selectedOrientation). The constructor of the view model must pass the options.
// clang-format off
#define SELECTION(Type, name)                                                                                          \
    Q_PROPERTY(SelectionBase* name READ name##InQml CONSTANT)                                                       \
public:                                                                                                                \
    Selection<Type> name;                                                                                              \
private:                                                                                                               \
    SelectionBase* name##InQml() { return &name; }
// clang-format on
