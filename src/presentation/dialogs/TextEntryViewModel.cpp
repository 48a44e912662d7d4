#include <presentation/dialogs/TextEntryViewModel.h>

TextEntryViewModel::TextEntryViewModel(const Options& options)
{
    setTitle(options.title);
    setSubmitLabel(options.submitLabel);
    setDeleteLabel(options.deleteLabel);
    setCancelLabel(options.cancelLabel);
    setCanDelete(options.canDelete);
    commandDelete.setIsEnabled(options.canDelete);
}

void TextEntryViewModel::setText(const QString& text)
{
    if (setProperty(_text, text, {"text"}))
        commandSubmit.setIsEnabled(!hasEnded() && !text.trimmed().isEmpty());
}

void TextEntryViewModel::deleteText()
{
    _isDeleted = true;
    submit();
}
