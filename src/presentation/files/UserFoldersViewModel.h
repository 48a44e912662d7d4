#pragma once

#include <presentation/files/DirectoryViewModel.h>

// The explorer's list of pinned folders. It is only filled while it is active, and restores the selection when it is
// activated again.
class UserFoldersViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(UserFolders)
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(SingleSelectBase* folders READ foldersInQml CONSTANT)
    COMMAND(commandAddDirectory, [this] { addDirectory().forget(); })

public:
    explicit UserFoldersViewModel(Presentation& presentation) : _presentation(presentation) { }

    QString name() const { return QStringLiteral("My Folders"); }
    const std::shared_ptr<DependentCollectionSingleSelect<UserFoldersViewModel, DirectoryViewModel>> folders =
        createCollectionSingleSelect<DirectoryViewModel>(this);

private:
    using Change = CollectionChange<std::shared_ptr<UserDirectory>>;

    Task<> onActivate() override;
    Task<> onDeactivate() override;
    void saveLastSelection();
    void restoreLastSelection();
    Task<> addDirectory();
    Task<> applyChange(Change change);
    Task<> insert(int index, std::vector<std::shared_ptr<UserDirectory>> directories);
    SingleSelectBase* foldersInQml() const { return folders.get(); }

    Presentation& _presentation;
    DirectoryViewModel::SelectionQueue _lastSelection;
    AsyncLock _changeLock; // serializes changes of the list
    Subscription _directoriesChanged;
};
