#include <presentation/files/FileViewModel.h>

#include <framework/ScopedRelease.h>
#include <presentation/RunCommand.h>

FileViewModel::FileViewModel(Presentation& presentation, std::shared_ptr<UserFile> file, bool isRemoveEnabled)
    : DirectoryItemViewModelBase(presentation, file), _isRemoveEnabled(isRemoveEnabled),
      _isRecentFile(!file->key.isEmpty())
{
    commandRemove.setIsEnabled(isRemoveEnabled);
}

CreateImageHandler FileViewModel::createThumbnailHandler() const
{
    return [&files = files(), file = file()](
               Dimensions size, std::stop_token token) { return createThumbnail(files, file, size, std::move(token)); };
}

QString FileViewModel::distinguishingFolder() const
{
    QStringList pathsWithSameName;
    for (const auto& other : files().recentFiles())
        if (other->name == name())
            pathsWithSameName << other->path;
    return ::distinguishingFolder(data()->path, pathsWithSameName);
}

Task<QByteArray> FileViewModel::createThumbnail(
    IFiles& files, std::shared_ptr<UserFile> file, Dimensions size, std::stop_token token)
{
    const auto width = static_cast<quint32>(size.width());
    const auto height = static_cast<quint32>(size.height());
    co_return (co_await files.getThumbnail(file, 1, width, height, std::move(token))).result;
}

void FileViewModel::onIsSelectedChanged(bool isSelected)
{
    Guard::isValid(!isDisposed(), QStringLiteral("FileViewModel should not be disposed."));
    if (isSelected)
        updateDetails().forget();
}

Task<> FileViewModel::updateDetails()
{
    const auto self = sharedFrom(this);
    co_await updatePinCommands();
    if (_isRemoveEnabled)
        commandRemove.setIsEnabled((co_await files().getRecent(file()->key)).isSuccessful());
    setSize(co_await file()->data->getSize());
    setDateModified(co_await file()->data->getDateModified());
    co_await toPool(); // the disk may be slow
    const auto created = file()->data->dateCreated();
    co_await toUi();
    setDateCreated(created);
}

Task<> FileViewModel::updatePinCommands()
{
    const auto self = sharedFrom(this);
    if (const auto pdf = pdfFile())
        showPinned(co_await files().isPinned(pdf));
}

void FileViewModel::showPinned(bool isPinned)
{
    commandPin.setIsEnabled(!isPinned);
    commandUnpin.setIsEnabled(isPinned);
}

Task<> FileViewModel::open()
{
    const std::function<Task<>()> work = [this]() -> Task<> {
        const auto method = _isRecentFile ? FileOpenMethod::RecentFile : FileOpenMethod::PinnedFolder;
        onFileOpened(_presentation, (co_await files().open(file())).status, method);
    };
    co_await runCommand(_presentation.context, *this, commandOpen, QStringLiteral("Unable to open the file"), work);
}

void onFileOpened(Presentation& presentation, ContextResponseType status, FileOpenMethod method)
{
    if (status == ContextResponseType::Successful)
        presentation.context.analytics().trackDocumentOpen(method);
    if (status != ContextResponseType::AlreadyExists)
        return;
    presentation.main.commandShowWorkspace.execute(); // another screen may cover the document
    presentation.main.commandShowTabbedDocuments.execute();
}

Task<> FileViewModel::changePin(bool isPinned)
{
    const auto self = sharedFrom(this);
    setPinningState(LoadingState::Loading);
    const ScopedRelease idle([this] { setPinningState(LoadingState::Idle); });
    const std::function<Task<>()> work = [this, isPinned]() -> Task<> {
        const auto response = co_await (isPinned ? files().pin(pdfFile()) : files().unpin(pdfFile()));
        showPinned(response.isSuccessful() == isPinned);
    };
    co_await runReportingErrors(_presentation.context, *this,
        isPinned ? QStringLiteral("Unable to pin the file") : QStringLiteral("Unable to unpin the file"), work);
}

Task<> FileViewModel::remove()
{
    const std::function<Task<>()> work = [this]() -> Task<> { co_await files().removeRecent(pdfFile()); };
    co_await runCommand(
        _presentation.context, *this, commandRemove, QStringLiteral("Unable to remove the file from the list"), work);
}
