#pragma once

#include <presentation/settings/SettingsPage.h>

class HelpViewModel : public SettingsPage {
    Q_OBJECT
    VIEW_MODEL(Help, SettingsHelp)
    Q_PROPERTY(ICommand* commandHelp READ commandHelp CONSTANT)
    Q_PROPERTY(ICommand* commandWalkthrough READ commandWalkthrough CONSTANT)

public:
    explicit HelpViewModel(Presentation& presentation)
        : SettingsPage(presentation, QStringLiteral("Help"), QStringLiteral("Help"))
    {
    }

    ICommand* commandHelp() const { return &_main.commandShowHelp; }
    ICommand* commandWalkthrough() const { return &_main.commandShowWalkthrough; }
};
