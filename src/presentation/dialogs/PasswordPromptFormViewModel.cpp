#include <presentation/dialogs/PasswordPromptFormViewModel.h>

PasswordPromptFormViewModel::PasswordPromptFormViewModel(std::shared_ptr<IPdfDocument> document)
    : _document(std::move(document)), _isUnlocked(!_document->isPasswordProtected())
{
}

void PasswordPromptFormViewModel::setPassword(const QString& password)
{
    if (!setProperty(_password, password, {"password"}))
        return;
    commandUnlock.setIsEnabled(!hasEnded() && !_isUnlocking && !password.isEmpty());
    setIsInvalidPassword(false);
}

Task<> PasswordPromptFormViewModel::unlock()
{
    const auto self = sharedFrom(this);
    const QString tried = _password;
    _isUnlocking = true;
    commandUnlock.setIsEnabled(false);
    try {
        co_await toPool();
        const bool isUnlocked = _document->setPassword(tried);
        co_await toUi();
        _isUnlocked = isUnlocked;
    } catch (...) {
        fail(std::current_exception());
    }
    _isUnlocking = false;
    if (_isUnlocked)
        submit();
    else if (tried == _password)
        setIsInvalidPassword(true);
    else
        commandUnlock.setIsEnabled(!hasEnded() && !_password.isEmpty()); // typed meanwhile
}
