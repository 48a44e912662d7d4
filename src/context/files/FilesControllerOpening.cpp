#include <context/files/FilesController.h>

#include <context/documents/IDocuments.h>
#include <context/INotification.h>
#include <context/settings/ISettings.h>
#include <document/DocumentExtensions.h>
#include <framework/ObservableWaits.h>
#include <framework/Steps.h>
#include <framework/UIThread.h>
#include <services/IFileService.h>

#include <QFileInfo>

namespace {

constexpr int manyTabsCount = 5;
const std::vector<QString> documentFileTypes{QStringLiteral(".pdf")};

ScopedRelease showOpening(INotification& notifications, const QString& fileName)
{
    return notifications.showProgress(QStringLiteral("Opening “%1”").arg(fileName));
}

// Checks the MIME type, the extension and, if neither matches, the content.
Task<bool> isPdf(std::shared_ptr<IFile> file)
{
    if (UserFile::determineIsPdf(*file))
        co_return true;
    constexpr int headerSize = 1024; // the header may follow other data
    const auto content = co_await file->openRead();
    co_await toPool();
    const bool hasHeader = content->read(headerSize).contains("%PDF-");
    co_await toUi();
    co_return hasHeader;
}

// Whether another program has written a complete new version of the file, and the tab has no unsaved changes.
Task<bool> isOutdated(std::shared_ptr<ContextDoc> tab)
{
    if (tab->hasUnsavedChanges.value() || tab->savingState.value() == LoadingState::Loading)
        co_return false;
    try {
        co_return co_await tab->isSourceChangedElsewhere() && !co_await tab->isSourceTruncated();
    } catch (const StorageError&) { // the file cannot be read
        co_return false;
    }
}

// Whether the document has annotations other than links. Also true if it cannot be opened, for example without its
// password.
Task<bool> mayHaveAnnotations(std::shared_ptr<ContextDoc> tab)
{
    if (!tab->mayHaveCausedCrash())
        co_await withLoggedFailure(tab->ensurePdfDocIsReady()); // a restored tab may not be open yet
    co_await toPool();
    co_return !tab->isReady() || pagesWithoutAnnotations(*tab).size() < tab->getPages().size();
}

// Detaches the tab from its file, so that it continues as an unsaved document. Does nothing if the tab has been saved
// under another name meanwhile.
Task<> detachFromFile(std::shared_ptr<ContextDoc> tab, QString key)
{
    co_await tab->untilSaved(); // a running save still needs the file
    if (tab->sourceKey() == key)
        co_await tab->detachFromFile();
}

// Selects the tab as soon as the user stops writing or typing. Opening a file may take long, or may be requested by
// another program, and the next strokes or keystrokes would otherwise go into the new document.
Task<ContextResponse> selectWhenIdle(IAppContext& context, std::shared_ptr<ContextDoc> tab)
{
    co_await context.userActivity().untilIdle();
    if (tab->isClosed()) // closed while waiting
        co_return ContextResponseType::Canceled;
    co_return co_await context.documents().selectDocument(tab->docId);
}

} // namespace

Task<ContextResponse> FilesController::open(std::shared_ptr<UserFile> file, bool asCopy)
{
    Guard::isNotNull(file, "file");
    throwIfNotInitialized();
    const auto lock = co_await _openLock.lock(file->hash());
    const auto progress = showOpening(context().notifications(), file->name);
    if (!file->key.isEmpty() && !co_await serviceFactory().createFileService()->getFile(file->key)) {
        const auto pdfFile = std::dynamic_pointer_cast<UserPdfFile>(file);
        if (serviceFactory().createFileService()->getRememberedFile(file->key))
            showOpenFailure(QStringLiteral(
                "“%1” was not found. Its folder was moved, renamed or deleted, or its disk is not connected.")
                    .arg(file->name));
        else if (pdfFile)
            co_await removeFromRecent(pdfFile);
        co_return ContextResponseType::NotFound;
    }
    bool isTabOutdated = false;
    if (const auto tab = findTab(*file)) {
        co_await when(tab->closings, 0); // waits while the tab is being closed, because it must not be selected then
        // If the tab has another record of the same file, `openInPlace` checks whether the tab is outdated.
        isTabOutdated = tab->sourceFile() == file && co_await isOutdated(tab);
    }
    const auto& tabs = context().documents().tabbedDocs();
    if (const auto tab = std::ranges::find(tabs, file, &ContextDoc::sourceFile); tab != tabs.end() && !isTabOutdated)
        co_return co_await selectWhenIdle(context(), *tab);
    if ((asCopy || !findTab(*file)) && !co_await confirmAnotherTab())
        co_return ContextResponseType::Canceled;
    if (asCopy || !co_await isPdf(requireFile(*file)))
        co_return co_await openAsNewDocument(file);
    co_return co_await openInPlace(file);
}

std::shared_ptr<ContextDoc> FilesController::findTab(const QString& key) const
{
    const auto& tabs = context().documents().tabbedDocs();
    const auto found = std::ranges::find(tabs, key, &ContextDoc::sourceKey);
    return key.isEmpty() || found == tabs.end() ? nullptr : *found;
}

std::shared_ptr<ContextDoc> FilesController::findTab(const UserFile& file) const
{
    return file.data ? context().documents().findTab(file.data->path()) : nullptr;
}

Task<bool> FilesController::confirmAnotherTab()
{
    const auto lock = co_await _manyTabsQuestionLock.lock(); // the answer also applies to calls that wait for this lock
    auto& warningSetting = context().settings().showTooManyDocumentsWarning;
    const bool hasManyTabs = context().documents().tabbedDocs().count() >= manyTabsCount;
    _isManyTabsConfirmed = _isManyTabsConfirmed && hasManyTabs;
    if (!hasManyTabs || _isManyTabsConfirmed || !warningSetting.value())
        co_return true;
    co_await context().userActivity().untilIdle();
    const auto shouldKeepWarning = co_await context().notifications().confirm(QStringLiteral("Warning"),
        QStringLiteral("Too many open documents may cause Quillmark PDF to become unstable. Open file anyway?"),
        QStringLiteral("Yes, open it"), QStringLiteral("Yes && don't show this again"), QStringLiteral("Cancel"));
    if (shouldKeepWarning == false)
        warningSetting.set(false);
    _isManyTabsConfirmed = shouldKeepWarning.has_value();
    co_return _isManyTabsConfirmed;
}

Task<ContextResponse> FilesController::openInPlace(std::shared_ptr<UserFile> file)
{
    if (!findTab(*file))
        (void)co_await requireFile(*file)->openRead();
    co_await ensureKey(file);
    const auto recent = co_await updateOrCreateRecentFile(file->key, file->data);
    std::erase_if(_tileUpdates, [](const Task<>& update) { return update.isDone(); });
    _tileUpdates.push_back(saveRecentAndShowOnTile());

    auto& documents = context().documents();
    const auto doc = co_await getOrCreateContextDoc(recent);
    co_await documents.tabDocument(doc);
    const auto selection = co_await selectWhenIdle(context(), doc);
    if (selection.status == ContextResponseType::Canceled)
        co_return ContextResponseType::Successful;
    co_return selection;
}

Task<std::shared_ptr<ContextDoc>> FilesController::getOrCreateContextDoc(std::shared_ptr<UserPdfFile> file)
{
    const auto tab = findTab(file->key);
    if (tab && !co_await releaseChangedFile(tab))
        co_return tab;
    const ContextDocStub stub{.isTemporary = false, .isModified = false, .sourceKey = file->key};
    co_return (co_await context().documents().createContextDoc(file, stub)).result;
}

// If another program has changed the file of an open tab, releases the file, so that the new version can be opened in
// another tab. Closes the old tab, or detaches it from the file if it has unsaved changes, if the new version is
// incomplete, or if the user wants to keep its annotations. Returns false if the old tab keeps the file.
Task<bool> FilesController::releaseChangedFile(std::shared_ptr<ContextDoc> tab)
{
    if (!co_await tab->isSourceChangedElsewhere())
        co_return false;
    const QString key = tab->sourceKey();
    const bool isSourceTruncated = co_await tab->isSourceTruncated();
    // Saved annotations count, too, because the new version of the file may lack them.
    const bool hasAnnotations = co_await mayHaveAnnotations(tab);
    co_await context().userActivity().untilIdle(); // after the checks above, which are slow on some network mounts
    if (tab->isClosed()) // closed while waiting
        co_return true;
    co_await tab->openEditors.finish();
    if (tab->hasUnsavedChanges.value() || isSourceTruncated) {
        co_await detachFromFile(tab, key);
        co_return true;
    }
    auto message = QStringLiteral("You are loading a newer version of a document that is already open.");
    if (hasAnnotations)
        message += QStringLiteral(" It may not have the annotations in the old version. If you keep the old "
                                  "version, the new one opens beside it.");
    const bool isDiscarded = co_await context().notifications().confirm(QStringLiteral("Discard old?"), message,
        QStringLiteral("Discard old"), QStringLiteral("Keep old"), hasAnnotations ? Enter::Rejects : Enter::Accepts);
    if (isDiscarded) {
        tab->mayLoseAnnotations = true;
        const auto response = co_await context().documents().removeContextDoc(tab);
        tab->mayLoseAnnotations = response.isSuccessful(); // if the tab stays open, the user has not discarded it
        co_return response.isSuccessful();
    }
    if (hasAnnotations) // the file may lack the annotations, so the tab must count as unsaved
        co_await detachFromFile(tab, key);
    co_return hasAnnotations;
}

Task<ContextResponse> FilesController::openAsNewDocument(std::shared_ptr<UserFile> file)
{
    const auto title = QFileInfo(file->name).completeBaseName();
    const auto response = co_await context().documents().createAndSelectContextDoc(title, 1, file->data);
    if (!response.isSuccessful())
        showOpenFailure(
            QStringLiteral("“%1” cannot be opened. It is damaged, or it is not a PDF, JPEG, PNG or TIFF file.")
                .arg(file->name));
    co_return response;
}

std::shared_ptr<IFile> FilesController::requireFile(const UserFile& file)
{
    const auto message = QStringLiteral("File must contain a reference to the system file. This instance is invalid.");
    Guard::isTrue(file.data != nullptr, message, "file");
    return file.data;
}

// Sets the token for opening the file again. Reuses an existing one if possible.
Task<> FilesController::ensureKey(std::shared_ptr<UserFile> file)
{
    const auto files = serviceFactory().createFileService();
    if (!file->key.isEmpty() && co_await files->getFile(file->key))
        co_return;
    if (const auto tab = findTab(*file))
        file->key = tab->sourceKey();
    else
        file->key = co_await files->checkFutureAccess(file->data);
    if (file->key.isEmpty())
        file->key = co_await files->addFutureAccess(file->data);
}

void FilesController::showOpenFailure(QString reason)
{
    context().notifications().showAlert(
        QStringLiteral("Quillmark cannot open your file"), reason, SeverityLevel::Error);
}

std::vector<QString> FilesController::fileTypes(AcceptedFiles acceptedFiles) const
{
    if (acceptedFiles == AcceptedFiles::DocumentFileType)
        return documentFileTypes;
    auto types = serviceFactory().createFileService()->supportedImageFileTypes();
    if (acceptedFiles == AcceptedFiles::DocumentAndImageFileTypes)
        types.insert(types.begin(), documentFileTypes.begin(), documentFileTypes.end());
    return types;
}

Task<ContextResponse> FilesController::openViaFileBrowser(bool asCopy, AcceptedFiles acceptedFiles)
{
    const auto file = co_await serviceFactory().createFileService()->browseForFile(fileTypes(acceptedFiles));
    if (!file)
        co_return ContextResponseType::Canceled;
    co_return co_await open(UserFile::create(file), asCopy);
}

Task<IFiles::Response<UserFile>> FilesController::get(QString key)
{
    const auto source = co_await serviceFactory().createFileService()->getFile(key);
    if (!source)
        co_return ContextResponseType::NotFound;
    const auto file = UserFile::create(source);
    file->key = std::move(key);
    co_return file;
}

Task<std::shared_ptr<IFile>> FilesController::pickFile()
{
    return serviceFactory().createFileService()->browseForFile(documentFileTypes);
}

Task<std::vector<std::shared_ptr<IFile>>> FilesController::pickFiles()
{
    return serviceFactory().createFileService()->browseForFiles(documentFileTypes);
}

// Opens a temporary copy, because the file may be overwritten while its pages are read. If the file is open in a tab,
// the copy includes unsaved changes.
Task<std::shared_ptr<IPdfDocument>> FilesController::openPdf(
    std::shared_ptr<IFile> file, std::shared_ptr<ContextDoc> tab)
{
    const auto progress = showOpening(context().notifications(), file->name());
    ScopedRelease editLock;
    if (const auto openTab = tab ? tab : context().documents().findTab(file->path())) {
        co_await openTab->openEditors.finish();
        editLock = co_await openTab->lockEdits();
        co_await openTab->saveScratch();
        if (tab || openTab->hasUnsavedChanges.value())
            file = openTab->scratch()->scratchFile();
        Guard::isNotDisposed(!file, "ContextDoc"); // the tab was closed meanwhile
    }
    const bool isKnown = co_await isPdf(file);
    Guard::isValid(isKnown,
        QStringLiteral("This is not a PDF file. To get a PDF of a picture, open the picture by itself and save it."));
    const auto copy =
        co_await serviceFactory().temporaryStorage()->addCopy(file, QUuid::createUuid().toString(QUuid::WithoutBraces));
    editLock.release();
    const auto opening = tab ? tab->openCopy(copy) : serviceFactory().createPdfService()->open(copy, false);
    const auto document = co_await opening;
    co_await copy->remove(true); // the open document can still read the deleted file
    co_return document;
}

Task<> FilesController::buildDocument(QString title, std::shared_ptr<IFile> target, BuildDocumentsData buildData,
    std::stop_token token, std::function<void(double)> percentComplete)
{
    const auto report = [percentComplete](double percent) {
        if (percentComplete)
            UIThread::invoke([=] { percentComplete(percent); });
    };
    co_await serviceFactory().createPdfService()->buildDocument(std::move(target), std::move(title),
        context().settings().currentAuthor(), std::move(buildData), std::move(token), report);
    co_await toPool(); // otherwise `toUi` would continue at once, before the last progress report
    co_await toUi();
}
