#pragma once

#include <document/IPdfDocument.h>
#include <presentation/dialogs/DialogViewModelBase.h>

// Asks for the password of a document until it accepts one.
class PasswordPromptFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(PasswordPromptModal, PasswordPrompt)
    PROPERTY(QString, title, setTitle, QStringLiteral("PASSWORD PROTECTED"))
    Q_PROPERTY(QString password READ password WRITE setPassword NOTIFY passwordChanged)
    PROPERTY(bool, isInvalidPassword, setIsInvalidPassword)
    COMMAND(commandUnlock, [this] { unlock().forget(); }, false) // enabled while there is a password to try

public:
    explicit PasswordPromptFormViewModel(std::shared_ptr<IPdfDocument> document);

    const QString& password() const { return _password; }
    void setPassword(const QString& password);
    bool isUnlocked() const { return _isUnlocked; }

    Q_SIGNAL void passwordChanged();

private:
    Task<> unlock();

    const std::shared_ptr<IPdfDocument> _document;
    QString _password;
    bool _isUnlocked;
    bool _isUnlocking = false;
};
