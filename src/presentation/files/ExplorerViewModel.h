#pragma once

#include <context/files/IFiles.h>
#include <presentation/files/HistoryViewModel.h>
#include <presentation/files/NewDocumentViewModel.h>
#include <presentation/files/UserFoldersViewModel.h>

// The screen for opening and creating documents. It shows one of its parts at a time: recent files, pinned folders, or
// the form for a new document.
class ExplorerViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Explorer)
    Q_PROPERTY(SingleSelectBase* parts READ partsInQml CONSTANT)
    // Each of these is true while its part is selected. Setting it to true selects the part. Setting it to false does
    // nothing, because a part is deselected when another one is selected.
    Q_PROPERTY(bool isHistoryActive READ isHistoryActive WRITE setIsHistoryActive NOTIFY isHistoryActiveChanged)
    Q_PROPERTY(bool isUserFoldersActive READ isUserFoldersActive WRITE setIsUserFoldersActive NOTIFY
            isUserFoldersActiveChanged)
    Q_PROPERTY(bool isNewDocumentActive READ isNewDocumentActive WRITE setIsNewDocumentActive NOTIFY
            isNewDocumentActiveChanged)
    COMMAND(commandOpenFile, [this] { browse(commandOpenFile, AcceptedFiles::DocumentFileType).forget(); })
    COMMAND(commandFromImageFile, [this] { browse(commandFromImageFile, AcceptedFiles::ImageFileTypes).forget(); })
    COMMAND(commandTakePhoto, [this] { takePhoto().forget(); })
    Q_PROPERTY(ICommand* commandExit READ commandExit CONSTANT)
    Q_PROPERTY(ICommand* commandBuildDocument READ commandBuildDocument CONSTANT)
    Q_PROPERTY(ICommand* commandShowSettings READ commandShowSettings CONSTANT)
    Q_PROPERTY(ICommand* commandShowHelp READ commandShowHelp CONSTANT)
    Q_PROPERTY(ICommand* commandOpenFilesBrowser READ commandOpenFilesBrowser CONSTANT)
    Q_PROPERTY(ICommand* commandShowExplorer READ commandShowExplorer CONSTANT)

public:
    explicit ExplorerViewModel(Presentation& presentation);

    const std::shared_ptr<DependentCollectionSingleSelect<ExplorerViewModel, IViewModelPart>> parts =
        createCollectionSingleSelect(this);

    bool isHistoryActive() const { return isActivePart<HistoryViewModel>(); }
    void setIsHistoryActive(bool isOn) { activatePart<HistoryViewModel>(isOn); }
    bool isUserFoldersActive() const { return isActivePart<UserFoldersViewModel>(); }
    void setIsUserFoldersActive(bool isOn) { activatePart<UserFoldersViewModel>(isOn); }
    bool isNewDocumentActive() const { return isActivePart<NewDocumentViewModel>(); }
    void setIsNewDocumentActive(bool isOn) { activatePart<NewDocumentViewModel>(isOn); }

    ICommand* commandExit() const { return &_presentation.main.commandShowWorkspace; }
    ICommand* commandBuildDocument() const { return &_presentation.main.commandBuildDocument; }
    ICommand* commandShowSettings() const { return &_presentation.main.commandShowSettings; }
    ICommand* commandShowHelp() const { return &_presentation.main.commandShowHelp; }
    ICommand* commandOpenFilesBrowser() const { return &_presentation.main.commandOpenFilesBrowser; }
    ICommand* commandShowExplorer() const { return &_presentation.main.commandShowExplorer; }

    Q_SIGNAL void isHistoryActiveChanged();
    Q_SIGNAL void isUserFoldersActiveChanged();
    Q_SIGNAL void isNewDocumentActiveChanged();

private:
    using Part = std::shared_ptr<IViewModelPart>;

    Task<> onInitialize() override;
    template <class T> static bool isPart(const Part& part) { return std::dynamic_pointer_cast<T>(part) != nullptr; }
    template <class T> bool isActivePart() const { return isPart<T>(parts->selectedItem.value()); }
    template <class T> void activatePart(bool isOn)
    {
        const auto found = std::find_if(parts->begin(), parts->end(), &isPart<T>);
        if (isOn && found != parts->end())
            parts->selectedItem.set(*found);
    }
    Task<> browse(ICommand& command, AcceptedFiles acceptedFiles);
    Task<> takePhoto();
    SingleSelectBase* partsInQml() const { return parts.get(); }

    Presentation& _presentation;
    Subscription _partSelected;
};
