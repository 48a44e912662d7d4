#pragma once

#include <framework/Commands.h>
#include <framework/ObservableCollectionX.h>

namespace MenuModes {
Q_NAMESPACE
QML_NAMED_ELEMENT(MenuMode)
enum class MenuMode { Trigger, Toggle };
Q_ENUM_NS(MenuMode)
} // namespace MenuModes
using MenuModes::MenuMode;

// A menu entry as a view model offers it: what it runs, and the entries of its submenu. The command belongs to that
// view model, and lives at least as long.
class MenuItem : public NotifyBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(MenuEntry)
    QML_UNCREATABLE("Belongs to a view model.")
    Q_PROPERTY(MenuModes::MenuMode mode READ mode CONSTANT)
    PROPERTY(CommandTypes::CommandType, type, setType)
    PROPERTY(QString, label, setLabel)
    PROPERTY(ICommand*, command, setCommand)
    PROPERTY(QVariant, commandParameter, setCommandParameter)
    LIST(std::shared_ptr<MenuItem>, children)

public:
    MenuMode mode() const { return MenuMode::Trigger; }
};
