#pragma once

#include <framework/AsyncCapacitor.h>
#include <framework/MenuItem.h>
#include <presentation/files/DirectoryItemViewModelBase.h>

#include <deque>

// A folder. While it is selected, it lists its subfolders and the files that can be opened, and updates the list when
// the folder changes on the disk.
class DirectoryViewModel : public DirectoryItemViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Directory, DirectoryBrowser)
    Q_PROPERTY(SingleSelectBase* parts READ partsInQml CONSTANT)
    Q_PROPERTY(MenuItem* option READ option CONSTANT)
    COMMAND(commandUnpin, [this] { unpin().forget(); })

public:
    // Indexes of the selected items: in this folder, in its selected subfolder, and so on.
    using SelectionQueue = std::deque<int>;

    // `canUnlink` is true for pinned folders, which the user can unpin.
    DirectoryViewModel(Presentation& presentation, std::shared_ptr<UserDirectory> directory, bool canUnlink = false);

    const std::shared_ptr<DependentCollectionSingleSelect<DirectoryViewModel, DirectoryItemViewModelBase>> parts =
        createCollectionSingleSelect<DirectoryItemViewModelBase>(this);

    std::shared_ptr<UserDirectory> directory() const { return std::static_pointer_cast<UserDirectory>(data()); }
    MenuItem* option() const { return _option.get(); } // null if the folder cannot be unpinned

    SelectionQueue selectionQueue; // items to select when the folder is listed

    // Lists the folder again. Items that still exist are kept, with their selection.
    Task<> startLoading();

private:
    using Item = std::shared_ptr<UserItemBase>;

    Task<> onDispose() override;
    void onIsSelectedChanged(bool isSelected) override;
    Task<> updateListing(bool isSelected);
    Task<> loadItems(std::stop_token token);
    Task<> merge(std::vector<Item> listing);
    void restoreSelection();
    Task<> onContentChanged();
    Task<> unpin();
    SingleSelectBase* partsInQml() const { return parts.get(); }

    const std::shared_ptr<MenuItem> _option;
    AsyncLock _listingLock; // serializes the listing of the folder
    std::stop_source _listing;
    AsyncCapacitor _changeThrottler{true, std::chrono::seconds(2)};
    Subscription _contentChanged;
};
