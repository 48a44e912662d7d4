#pragma once

#include <framework/Texts.h>
#include <presentation/settings/SettingsPage.h>

// The user's name, which is the author of new annotations, and contact data for news. Unlike other settings, they are
// only stored when the user submits the form.
class AccountViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Account, SettingsAccount)
    Q_PROPERTY(QString firstName READ firstName WRITE setFirstName NOTIFY firstNameChanged)
    Q_PROPERTY(QString lastName READ lastName WRITE setLastName NOTIFY lastNameChanged)
    PROPERTY(QString, email, setEmail)
    Q_PROPERTY(bool isEmailWrong READ isEmailWrong NOTIFY emailChanged)
    PROPERTY(QString, company, setCompany)
    PROPERTY(QString, industry, setIndustry)
    PROPERTY(bool, requestUpdates, setRequestUpdates)
    PROPERTY(bool, isAuthorFormEditable, setIsAuthorFormEditable)
    Q_PROPERTY(bool isSentToCampaign READ isSentToCampaign CONSTANT)
    Q_PROPERTY(QStringList industries READ industries CONSTANT)
    COMMAND(commandEditAuthorDetails, [this] { setIsAuthorFormEditable(true); })
    COMMAND(commandSubmitAuthorUpdate, [this] { submit(); })
    COMMAND(commandCancelAuthorUpdate, [this] { load(); })

public:
    explicit AccountViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Account"), QStringLiteral("Account"))
    {
    }

    const QString& firstName() const { return _firstName; }
    void setFirstName(const QString& name) { setProperty(_firstName, name.trimmed(), {"firstName"}); }
    const QString& lastName() const { return _lastName; }
    void setLastName(const QString& name) { setProperty(_lastName, name.trimmed(), {"lastName"}); }
    bool isSentToCampaign() const;
    bool isEmailWrong() const { return !email().isEmpty() && !isValidEmailAddress(email()); }
    static QStringList industries();

    Q_SIGNAL void firstNameChanged();
    Q_SIGNAL void lastNameChanged();

private:
    Task<> onActivate() override;
    void load();
    void submit();

    QString _firstName;
    QString _lastName;
};
