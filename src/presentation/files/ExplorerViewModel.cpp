#include <presentation/files/ExplorerViewModel.h>

#include <context/documents/IDocuments.h>
#include <presentation/RunCommand.h>

ExplorerViewModel::ExplorerViewModel(Presentation& presentation) : _presentation(presentation)
{
    _partSelected = parts->selectedItem.changed.subscribe(
        [this](auto&&...) { notify({"isHistoryActive", "isUserFoldersActive", "isNewDocumentActive"}); });
}

Task<> ExplorerViewModel::onInitialize()
{
    co_await parts->add(makeShared<HistoryViewModel>(_presentation));
    co_await parts->add(makeShared<UserFoldersViewModel>(_presentation));
    co_await parts->add(makeShared<NewDocumentViewModel>(_presentation));
    const bool hasHistory = !_presentation.context.files().recentFiles().isEmpty();
    setIsHistoryActive(hasHistory);
    setIsUserFoldersActive(!hasHistory);
}

// Lets the user pick a file, and opens it. An image is opened as a new document.
Task<> ExplorerViewModel::browse(ICommand& command, AcceptedFiles acceptedFiles)
{
    const std::function<Task<>()> work = [this, acceptedFiles]() -> Task<> {
        const auto response = co_await _presentation.context.files().openViaFileBrowser(false, acceptedFiles);
        onFileOpened(_presentation, response.status, FileOpenMethod::Desktop);
    };
    co_await runCommand(_presentation.context, *this, command, QStringLiteral("Unable to open the file"), work);
}

Task<> ExplorerViewModel::takePhoto()
{
    const std::function<Task<>()> work = [this]() -> Task<> {
        const auto photo = co_await _presentation.camera->capturePhoto();
        if (photo)
            co_await _presentation.context.documents().createAndSelectContextDoc(
                QStringLiteral("New Document"), 1, photo);
    };
    co_await runCommand(
        _presentation.context, *this, commandTakePhoto, QStringLiteral("Unable to use the photo"), work);
}
