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
    bool isUnlocked = false;
    std::exception_ptr failure;
    co_await toPool();
    try {
        isUnlocked = _document->setPassword(tried);
    } catch (...) {
        failure = std::current_exception(); // the password is right, but the file is damaged
    }
    co_await toUi();
    _isUnlocking = false;
    if (failure)
        co_return fail(failure);
    _isUnlocked = isUnlocked;
    if (_isUnlocked)
        submit();
    else if (tried == _password)
        setIsInvalidPassword(true);
    else
        commandUnlock.setIsEnabled(!hasEnded() && !_password.isEmpty()); // the user has changed the password meanwhile
}
