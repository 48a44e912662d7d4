#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

// Asks which pages are to be printed.
class PrintAdvancedVM : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(PrintAdvancedModal, PrintAdvanced)
    PROPERTY(bool, isAnnotatedPagesOnly, setIsAnnotatedPagesOnly)
    COMMAND(commandConfirm, [this] { submit(); })
};
