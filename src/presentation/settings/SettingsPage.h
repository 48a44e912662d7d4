#pragma once

#include <context/ITranslation.h>
#include <presentation/Presentation.h>
#include <presentation/settings/SettingOptions.h>

// A page of the settings. Each change is stored immediately.
class SettingsPage : public ViewModelPartBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Belongs to the settings.")
    Q_PROPERTY(QString name MEMBER name CONSTANT)
    Q_PROPERTY(QString iconName MEMBER iconName CONSTANT)

public:
    SettingsPage(Presentation& presentation, QString name, QString iconName)
        : name(std::move(name)), iconName(std::move(iconName)), _context(presentation.context), _main(presentation.main)
    {
    }

    const QString name;
    const QString iconName;

protected:
    IAppContext& _context;
    IMain& _main;
};
