#include <context/settings/ISettings.h>

QString ISettings::currentAuthor() const
{
    return (userFirstName() + ' ' + userLastName()).trimmed();
}

QUuid ISettings::applicationId()
{
    return getValue("ApplicationId", QUuid::createUuid(), false);
}

QVersionNumber ISettings::versionLastUsed()
{
    return hasValue("VersionLastUsed", true) ? QVersionNumber::fromString(_versionLastUsed.value())
                                             : QVersionNumber{1, 0, 0, 0};
}

void ISettings::setVersionLastUsed(const QVersionNumber& version)
{
    _versionLastUsed.set(version.toString());
}
