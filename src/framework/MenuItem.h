#pragma once

#include <framework/Commands.h>
#include <framework/ObservableCollectionX.h>

enum class MenuMode { Trigger, Toggle };

// A menu entry as a view model offers it: what it runs, and the entries of its submenu.
class IMenuItem {
public:
    virtual ~IMenuItem() = default;

    virtual MenuMode mode() const = 0;
    virtual CommandType type() const = 0;
    virtual ICommand* command() const = 0;
    virtual ObservableCollectionX<std::shared_ptr<IMenuItem>>* children() = 0;
};

// The command belongs to the view model that offers the entry, and lives at least as long.
class MenuItem : public NotifyBase, public IMenuItem {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(int mode READ modeNumber CONSTANT)
    PROPERTY(CommandType, type, setType)
    PROPERTY(QString, label, setLabel)
    PROPERTY(ICommand*, command, setCommand)
    PROPERTY(QVariant, commandParameter, setCommandParameter)
    LIST(std::shared_ptr<IMenuItem>, children)

public:
    MenuMode mode() const { return MenuMode::Trigger; }

private:
    int modeNumber() const { return static_cast<int>(mode()); }
};
