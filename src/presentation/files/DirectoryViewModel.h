#pragma once

#include <framework/AsyncCapacitor.h>
#include <framework/MenuItem.h>
#include <presentation/files/DirectoryItemViewModelBase.h>

#include <deque>

// A folder. While it is selected it lists its subfolders and the files that can be opened, and follows the disk.
class DirectoryViewModel : public DirectoryItemViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Directory, DirectoryBrowser)
    Q_PROPERTY(SingleSelectBase* parts READ partsInMarkup CONSTANT)
    Q_PROPERTY(MenuItem* option READ option CONSTANT)
    COMMAND(commandUnpin, [this] { unpin().forget(); })

public:
    // The places of the selected items, from here down.
    using SelectionQueue = std::deque<int>;

    // A pinned folder can be unpinned.
    DirectoryViewModel(Presentation& presentation, std::shared_ptr<UserDirectory> directory, bool canUnlink = false);

    const std::shared_ptr<DependentCollectionSingleSelect<DirectoryViewModel, DirectoryItemViewModelBase>> parts =
        createCollectionSingleSelect<DirectoryItemViewModelBase>(this);

    std::shared_ptr<UserDirectory> directory() const { return std::static_pointer_cast<UserDirectory>(data()); }
    MenuItem* option() const { return _option.get(); } // null when there is nothing to do with it

    SelectionQueue selectionQueue; // selected once the folder is listed

    // Lists the folder anew. What is still there stays, with its selection.
    Task<> startLoading();

private:
    using Item = std::shared_ptr<UserItemBase>;

    Task<> onDispose() override;
    void onIsSelectedChanged(bool isSelected) override;
    Task<> followSelection(bool isSelected);
    Task<> fill(std::stop_token token);
    Task<> merge(std::vector<Item> listing);
    void selectRemembered();
    Task<> onContentChanged();
    Task<> unpin();
    SingleSelectBase* partsInMarkup() const { return parts.get(); }

    const std::shared_ptr<MenuItem> _option;
    AsyncLock _listingLock; // one listing at a time
    std::stop_source _listing;
    AsyncCapacitor _changes{true, std::chrono::seconds(2)};
    Subscription _contentChanged;
};
