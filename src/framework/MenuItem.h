#pragma once

#include <framework/Commands.h>
#include <framework/ObservableCollection.h>

namespace MenuModes {
Q_NAMESPACE
QML_NAMED_ELEMENT(MenuMode)
enum class MenuMode { Trigger, Toggle };
Q_ENUM_NS(MenuMode)
} // namespace MenuModes
using MenuModes::MenuMode;

// Menu item that a view model provides, with its command and the items of its submenu. The command belongs to the view
// model, and must outlive the menu item.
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
