#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

// Asks whether the shown document is to be opened in the document builder.
class MergePromptFormVM : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(MergePromptModal, MergePrompt)
    COMMAND(commandSubmit, [this] { submit(); })
};
