#pragma once

#include <framework/DependentCollection.h>
#include <presentation/settings/SettingsPage.h>

// The settings screen. It shows one of its pages at a time.
class SettingsViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Settings)
    Q_PROPERTY(SingleSelectBase* parts READ partsInQml CONSTANT)
    Q_PROPERTY(ICommand* commandExit READ commandExit CONSTANT)
    Q_PROPERTY(ICommand* commandShowHelp READ commandShowHelp CONSTANT)
    Q_PROPERTY(ICommand* commandOpenFilesBrowser READ commandOpenFilesBrowser CONSTANT)
    Q_PROPERTY(ICommand* commandShowExplorer READ commandShowExplorer CONSTANT)
    COMMAND(commandDebugGarbageCollect, [this] { collectGarbage(); })

public:
    explicit SettingsViewModel(Presentation& presentation) : _presentation(presentation) { }

    const std::shared_ptr<DependentCollectionSingleSelect<SettingsViewModel, SettingsPage>> parts =
        createCollectionSingleSelect<SettingsPage>(this);
    void activatePart(ViewType type); // does nothing if there is no such page

    ICommand* commandExit() const { return &_presentation.main.commandShowWorkspace; }
    ICommand* commandShowHelp() const { return &_presentation.main.commandShowHelp; }
    ICommand* commandOpenFilesBrowser() const { return &_presentation.main.commandOpenFilesBrowser; }
    ICommand* commandShowExplorer() const { return &_presentation.main.commandShowExplorer; }

private:
    Task<> onInitialize() override;
    void collectGarbage() const;
    SingleSelectBase* partsInQml() const { return parts.get(); }

    Presentation& _presentation;
};
