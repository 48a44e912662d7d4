#pragma once

#include <framework/CollectionBindingAsync.h>
#include <presentation/files/FileViewModel.h>

// The screen that is shown while no document is open: the recent files, and commands to open other files.
class LandingViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Home, Landing)
    Q_PROPERTY(SingleSelectBase* recentItems READ recentItemsInQml CONSTANT)
    COMMAND_WITH(std::shared_ptr<FileViewModel>, commandOpen, [this](const auto& item) { open(item).forget(); })
    Q_PROPERTY(ICommand* commandShowExplorer READ commandShowExplorer CONSTANT)
    Q_PROPERTY(ICommand* commandShowSettings READ commandShowSettings CONSTANT)
    Q_PROPERTY(ICommand* commandShowHelp READ commandShowHelp CONSTANT)
    Q_PROPERTY(ICommand* commandWalkthrough READ commandWalkthrough CONSTANT)
    Q_PROPERTY(ICommand* commandOpenFilesBrowser READ commandOpenFilesBrowser CONSTANT)

public:
    explicit LandingViewModel(Presentation& presentation) : _presentation(presentation) { }

    const std::shared_ptr<DependentCollectionSingleSelect<LandingViewModel, FileViewModel>> recentItems =
        createCollectionSingleSelect<FileViewModel>(this);

    ICommand* commandShowExplorer() const { return &_presentation.main.commandShowExplorer; }
    ICommand* commandShowSettings() const { return &_presentation.main.commandShowSettings; }
    ICommand* commandShowHelp() const { return &_presentation.main.commandShowHelp; }
    ICommand* commandWalkthrough() const { return &_presentation.main.commandShowWalkthrough; }
    ICommand* commandOpenFilesBrowser() const { return &_presentation.main.commandOpenFilesBrowser; }

private:
    using File = std::shared_ptr<FileViewModel>;

    Task<> onInitialize() override;
    Task<> onDispose() override;
    Task<> open(File item);
    SingleSelectBase* recentItemsInQml() const { return recentItems.get(); }

    Presentation& _presentation;
    std::optional<CollectionBindingAsync<std::shared_ptr<UserPdfFile>, File>> _binding;
};
