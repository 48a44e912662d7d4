#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

// Asks whether to print only the pages with annotations.
class PrintAdvancedVM : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(PrintAdvancedModal, PrintAdvanced)
    PROPERTY(bool, isAnnotatedPagesOnly, setIsAnnotatedPagesOnly)
    COMMAND(commandConfirm, [this] { submit(); })
};
