#include <presentation/files/DirectoryViewModel.h>
#include <presentation/files/FileViewModel.h>

std::shared_ptr<DirectoryItemViewModelBase> DirectoryItemViewModelBase::create(
    Presentation& presentation, std::shared_ptr<UserItemBase> item)
{
    if (item->itemType() == DirectoryItemType::Directory)
        return makeShared<DirectoryViewModel>(presentation, std::static_pointer_cast<UserDirectory>(item));
    return makeShared<FileViewModel>(presentation, std::static_pointer_cast<UserFile>(item));
}

QString DirectoryItemViewModelBase::extractFolderName(const QString& path)
{
    return path.section(u'/', 0, -2);
}
