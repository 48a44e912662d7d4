#include <context/documents/DocumentsController.h>

#include <context/files/IFiles.h>
#include <context/INotification.h>
#include <context/settings/ISettings.h>
#include <document/DocumentExtensions.h>
#include <document/IPdfPage.h>
#include <document/PageStructureArgs.h>
#include <framework/Delay.h>
#include <framework/ObservableWaits.h>
#include <framework/SafeName.h>
#include <services/IFileService.h>
#include <services/IShareService.h>
#include <services/SaveTarget.h>

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

// Time limit for a disk to respond, long enough for one in standby. There is no limit for the write itself.
constexpr std::chrono::seconds responseTimeout(10);

Task<> probe(std::shared_ptr<IFile> file)
{
    co_await toPool();
    (void)co_await file->openRead();
}

Task<bool> hasAnnotations(std::shared_ptr<IPdfDocForView> document)
{
    co_await toPool();
    co_return pagesWithoutAnnotations(*document).size() < document->getPages().size();
}

Task<> deletePagesWithoutAnnotations(std::shared_ptr<IPdfDocument> document)
{
    co_await toPool();
    if (const auto pages = pagesWithoutAnnotations(*document); !pages.empty())
        document->deletePages(PagesDeleteArgs(pages));
}

// Copies the view settings of a document back to the folder of its former file, because "Save as" has renamed that
// folder. Otherwise, the former file would open on its first page.
Task<> copyViewSettings(std::shared_ptr<ContextDoc> document, std::shared_ptr<IDirectory> scratch, QString formerKey)
{
    const auto name = DocumentScratch::viewSettingsName;
    if (const auto settings = co_await document->cacheDirectory()->getFile(name))
        co_await (co_await scratch->createOrOpenDirectory(formerKey))->addCopy(settings, name);
}

// Returns the proposed name for a file with only the annotated pages. It differs from the name of the document, so that
// accepting it does not overwrite the complete document.
QString annotatedPagesName(const QString& name)
{
    return withoutPdfExtension(name) + QStringLiteral(", annotated pages.pdf");
}

Task<bool> isChangedOrReadOnly(std::shared_ptr<ContextDoc> document)
{
    const auto source = document->sourceFile();
    if (co_await document->isSourceChangedElsewhere())
        co_return true;
    co_await toPool();
    co_return source && source->data->isReadOnly();
}

// Whether the save dialog must propose an unused file name: the document has no file, another program has changed the
// file, the file is read-only, or its disk does not respond.
Task<bool> needsNewFileName(std::shared_ptr<ContextDoc> document)
{
    if (document->isTemporary())
        co_return true;
    const auto check = isChangedOrReadOnly(document);
    co_return !co_await isDoneWithin(1s, check) || co_await check;
}

QString pathOrNameOf(const ContextDoc& document)
{
    const QString& path = document.sourcePath.value();
    return path.isEmpty() ? document.sourceName.value() : path;
}

// Adds the path to the error message, unless the message already contains it.
QString failureAt(const QString& pathOrName, const std::exception_ptr& failure)
{
    const QString reason = textForUser(failure);
    const bool isNamed = pathOrName.contains(u'/') && reason.contains(QFileInfo(pathOrName).path());
    return isNamed ? reason : QStringLiteral("“%1”\n\n%2").arg(pathOrName, reason);
}

} // namespace

// Waits until no save is running. Checks repeatedly, because another pending save may have started first.
Task<> DocumentsController::untilNextSaveCanStart(Doc document)
{
    while (document->savingState.value() == LoadingState::Loading)
        co_await whileIs(document->savingState, LoadingState::Loading);
}

// Waits until the user pauses. Users often continue writing after they have started a save, and a dialog would receive
// that input.
Task<> DocumentsController::untilUserPauses()
{
    co_await delay(500ms);
    co_await userActivity().untilIdle();
}

// Marks the document as being saved until the returned object is released. Closing, suspending and other saves wait for
// that. If the state is not set to `LoadSuccessful` by then, the save counts as failed.
Task<ScopedRelease> DocumentsController::beginSaving(Doc document)
{
    co_await untilNextSaveCanStart(document);
    if (document->isClosed()) // closed while waiting, so the user has already decided about its changes
        throw CanceledError();
    document->setSavingState(LoadingState::Loading);
    co_return ScopedRelease([document] {
        if (document->savingState.value() == LoadingState::Loading)
            document->setSavingState(LoadingState::LoadFailed);
    });
}

Task<ContextResponse> DocumentsController::saveDocument(Doc document)
{
    Guard::isNotNull(document, "document");
    if (!document->isTemporary() && !context().settings().isForceSaveAs.value())
        if (const auto response = co_await saveToSource(document))
            co_return *response;
    co_return co_await saveDocumentAs(document, SaveAsOptions());
}

// Saves the document to its own file. Returns no value if the document must be saved as another file instead.
Task<std::optional<ContextResponse>> DocumentsController::saveToSource(Doc document)
{
    auto& notifications = context().notifications();
    auto saving = co_await beginSaving(document);
    const auto pathOrName = pathOrNameOf(*document);
    const auto source = document->sourceFile();
    bool overwritesChanges = false; // the user has agreed to overwrite changes of other programs
    const bool isUnresponsive = source && !co_await isDoneWithin(responseTimeout, probe(source->data));
    if (!isUnresponsive && co_await document->isSourceChangedElsewhere()) {
        co_await untilUserPauses();
        const auto message = QStringLiteral("Another application has changed “%1” since you opened it. If you replace "
                                            "it, those changes will be lost.");
        const auto shouldReplace =
            co_await notifications.confirm(QStringLiteral("File has changed"), message.arg(pathOrName),
                QStringLiteral("Replace"), QStringLiteral("Save as…"), QStringLiteral("Cancel"), Enter::Rejects);
        if (!shouldReplace)
            co_return ContextResponseType::Canceled;
        if (!*shouldReplace)
            co_return std::nullopt;
        overwritesChanges = true;
    }

    QString title;
    QString message;
    std::exception_ptr failure;
    try {
        if (isUnresponsive)
            throw StorageError(QStringLiteral("Its disk or network is not responding."));
        co_await document->openEditors.store();
        if (!co_await confirmForSignature(document, false))
            co_return ContextResponseType::Canceled;
        if (co_await document->detachIfSavingLosesContent())
            co_return std::nullopt;
        co_await document->saveToSourceAndRefresh(overwritesChanges);
        document->setSavingState(LoadingState::LoadSuccessful);
        co_return ContextResponseType::Successful;
    } catch (const AccessDeniedError&) {
        title = QStringLiteral("Access Denied");
        message =
            QStringLiteral("The path is either read-only or locked by another application.\n\n'%1'").arg(pathOrName);
    } catch (const NotFoundError&) {
        title = QStringLiteral("Existing file not found");
        message = QStringLiteral("'%1'").arg(pathOrName);
    } catch (const StorageError&) { // such as a full disk
        title = QStringLiteral("Unable to save");
        message = failureAt(pathOrName, std::current_exception());
        Logger::write(std::current_exception(), true);
    } catch (...) {
        failure = std::current_exception();
    }
    co_await untilUserPauses();
    saving.release(); // the save is over; the dialogs may stay open for long
    if (failure) {
        co_await alertNotSaved(pathOrName, failure);
        co_return ContextResponseType::Failed;
    }
    const bool isSavedElsewhere = co_await notifications.confirm(title,
        message + QStringLiteral("\n\nWould you like to save to another location?"), QStringLiteral("Save As..."),
        QStringLiteral("Cancel"), Enter::Accepts);
    if (isSavedElsewhere)
        co_return std::nullopt;
    co_return ContextResponseType::Failed;
}

// Asks the user about the digital signature of the document. The signature stays valid only if changes are appended as
// an incremental update, but then content that the user has removed can still be read in the file. Returns false if the
// user cancels the save.
Task<bool> DocumentsController::confirmForSignature(Doc document, bool isRewritten)
{
    auto& notifications = context().notifications();
    if (!document->mayInvalidateSignature && co_await document->invalidatesSignature(isRewritten)) {
        co_await untilUserPauses();
        const auto message = QStringLiteral("This document is digitally signed. Saving it this way makes the signature "
                                            "invalid.\n\nWould you like to save anyway?");
        document->mayInvalidateSignature =
            co_await notifications.confirm(QStringLiteral("Invalidate the digital signature?"), message,
                QStringLiteral("Save"), QStringLiteral("Cancel"));
        if (!document->mayInvalidateSignature)
            co_return false;
    }
    if (isRewritten)
        co_return true;
    // The user has accepted that the signature becomes invalid, so removed content is also erased from the file.
    if (document->mayInvalidateSignature) {
        document->rewritesFile = document->rewritesFile.value_or(false) || co_await document->keepsRemovedContent();
    } else if (!document->rewritesFile.has_value() && co_await document->keepsRemovedContent()) {
        co_await untilUserPauses();
        const auto message =
            QStringLiteral("This document is digitally signed. The signature stays valid only if everything you have "
                           "removed or replaced stays in the file, where others can find it.");
        document->rewritesFile = co_await notifications.confirm(QStringLiteral("Keep the signature valid?"), message,
            QStringLiteral("Erase removed content"), QStringLiteral("Keep it valid"));
        document->mayInvalidateSignature = *document->rewritesFile;
    }
    co_return true;
}

Task<> DocumentsController::alertNotSaved(QString pathOrName, std::exception_ptr failure)
{
    Logger::write(failure, true);
    return context().notifications().alert(
        QStringLiteral("Unable to save"), failureAt(pathOrName, failure), SeverityLevel::Error);
}

Task<ContextResponse> DocumentsController::saveDocumentAs(Doc document, SaveAsOptions options)
{
    Guard::isNotNull(document, "document");
    const QString name = document->sourceName.value();
    const auto target = co_await chooseTarget(document, options.isAnnotatedPagesOnly ? annotatedPagesName(name) : name);
    if (!target)
        co_return ContextResponseType::Canceled;

    ScopedRelease saving;
    std::exception_ptr failure;
    bool isAccessDenied = false;
    try {
        co_await untilNextSaveCanStart(document);
        // The document may have been closed meanwhile, because the save dialog takes long to open if a disk is slow.
        Guard::isValid(!document->isClosed(), QStringLiteral("The document has been closed."));
        saving = co_await beginSaving(document);
        co_await document->openEditors.finish();
        if (options.isAnnotatedPagesOnly && !co_await hasAnnotations(document)) {
            if (!co_await confirmAllPages(QStringLiteral("save"))) {
                co_await withLoggedFailure(removeIfEmpty(target));
                co_return ContextResponseType::Canceled;
            }
            options.isAnnotatedPagesOnly = false;
        }
        if (!co_await confirmForSignature(document, options.isOptimized || options.isAnnotatedPagesOnly)) {
            co_await withLoggedFailure(removeIfEmpty(target));
            co_return ContextResponseType::Canceled;
        }
        co_await saveToTarget(document, target, options);
        document->setSavingState(LoadingState::LoadSuccessful);
    } catch (const AccessDeniedError&) {
        failure = std::current_exception();
        isAccessDenied = true;
    } catch (...) {
        failure = std::current_exception();
    }
    if (!failure) {
        saving.release();
        co_await saveTabs();
        co_return ContextResponseType::Successful;
    }
    (void)co_await isDoneWithin(responseTimeout, withLoggedFailure(removeIfEmpty(target)));
    co_await untilUserPauses();
    // Not released earlier, because a program that is closing ends as soon as no save is running, without this message.
    saving.release();
    co_await alertNotSaved(target->path(), failure);
    co_return isAccessDenied ? ContextResponseType::Unauthorized : ContextResponseType::Failed;
}

// Lets the user choose a file. Returns null if the user cancels.
Task<std::shared_ptr<IFile>> DocumentsController::chooseTarget(Doc document, QString name)
{
    const auto files = serviceFactory().createFileService();
    const std::vector fileTypes{FileTypeChoice{QStringLiteral("Documents"), {QStringLiteral(".pdf")}}};
    const QString folder = document->folder();
    const bool needsNewName = co_await needsNewFileName(document);
    while (true) {
        const auto target =
            co_await (name.trimmed().isEmpty() ? files->browseForSave(fileTypes)
                                               : files->browseForSave(fileTypes, name, folder, needsNewName));
        const auto tab = target ? findTab(target->path()) : nullptr;
        if (!tab || tab == document)
            co_return target;
        // If the other tab's file was deleted, the save dialog has just created an empty one.
        co_await withLoggedFailure(removeIfEmpty(target));
        const auto message = QStringLiteral("You currently have another file with the name \"%1\" open in Quillmark "
                                            "PDF. If you want to overwrite it, please close that file first.");
        const bool isRenamed = co_await context().notifications().confirm(
            QStringLiteral("Attempting to overwrite an existing open file"), message.arg(target->name()),
            QStringLiteral("Rename this file"), QStringLiteral("Cancel"), Enter::Accepts);
        if (!isRenamed)
            co_return nullptr;
    }
}

// Writes the document to `target`, and makes it the source file of the document.
Task<> DocumentsController::saveToTarget(Doc document, std::shared_ptr<IFile> target, SaveAsOptions options)
{
    const auto saved =
        co_await document->saveScratchAndCopyTo(target, options.isOptimized, options.isAnnotatedPagesOnly);
    if (options.isOptimized)
        document->rewritesFile = true;
    const auto files = serviceFactory().createFileService();
    auto key = co_await files->checkFutureAccess(target);
    if (key != document->sourceKey()) {
        // A file that already has a key keeps it, so that its desktop shortcut still works. The scratch folder with the
        // name of the key is removed if it contains only outdated thumbnails. If it contains a working copy, the file
        // gets a new key instead.
        const auto scratchLock = co_await _scratchLock.lock(key);
        if (key.isEmpty() || co_await _scratchDirectory->exists(key + u'/' + DocumentScratch::fileName))
            key = co_await files->addFutureAccess(target);
        else
            co_await _scratchDirectory->remove(key);
    }
    std::shared_ptr<UserPdfFile> source;
    try {
        source = (co_await context().files().addRecent(key)).result;
    } catch (...) {
        Logger::write(std::current_exception(), true); // not critical, because the document is already written
    }
    if (!source) {
        source = UserPdfFile::create(target);
        source->key = key;
    }
    const auto formerKey = document->sourceKey();
    co_await document->updateSourceFile(key, source, saved);
    if (document->scratch()->key() != formerKey) // otherwise, the folder was not renamed
        co_await withLoggedFailure(copyViewSettings(document, _scratchDirectory, formerKey));
}

Task<bool> DocumentsController::confirmAllPages(QString operation)
{
    const auto message = QStringLiteral("Removing non-annotated pages would remove all pages. Would you like to %1 all "
                                        "pages?");
    return context().notifications().confirm(QStringLiteral("No annotations found"), message.arg(operation),
        QStringLiteral("Continue"), QStringLiteral("Cancel"), Enter::Accepts);
}

Task<ContextResponseWith<std::shared_ptr<IFile>>> DocumentsController::cloneDocScratchToTempFile(Doc document)
{
    auto name = safeFileName(document->sourceName.value());
    if (!name.endsWith(QStringLiteral(".pdf"), Qt::CaseInsensitive))
        name += QStringLiteral(".pdf");
    // Each copy has its own folder, because a mail program may read the file only when it sends the message. By then,
    // the user may have shared another document with the same name.
    const auto path = QUuid::createUuid().toString(QUuid::WithoutBraces) + u'/' + name;
    const auto copy = co_await serviceFactory().temporaryStorage()->createFile(path, CollisionOption::FailIfExists);
    co_await document->openEditors.finish();
    co_await document->copyTo(copy);
    co_return copy;
}

Task<> DocumentsController::share(Doc document)
{
    Guard::isNotNull(document, "document");
    std::exception_ptr failure;
    try {
        if (!co_await confirmForSignature(document, false))
            co_return;
        const auto copy = co_await cloneDocScratchToTempFile(document);
        co_await serviceFactory().createShareService()->share(copy.result);
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    Logger::write(failure, true);
    const auto message = QStringLiteral("“%1”\n\n%2").arg(document->sourceName.value(), textForUser(failure));
    co_await context().notifications().alert(QStringLiteral("Unable to share"), message, SeverityLevel::Error);
}

Task<> DocumentsController::print(Doc document, bool isAnnotatedOnly)
{
    std::exception_ptr failure;
    try {
        Guard::isValid(document->isReady(), QStringLiteral("Enter the document's password first."));
        const auto progress = context().notifications().showProgress(QStringLiteral("Preparing to print"));
        co_await document->openEditors.finish();
        co_await printCurrentContent(document, isAnnotatedOnly);
        co_return;
    } catch (const CanceledError&) {
        co_return;
    } catch (...) {
        failure = std::current_exception();
    }
    Logger::write(failure, true);
    co_await context().notifications().alert(
        QStringLiteral("Unable to print"), textForUser(failure), SeverityLevel::Error);
}

// Prints a copy of the document, because pages without annotations may have to be deleted for printing, and edits made
// during printing must not appear on paper.
Task<> DocumentsController::printCurrentContent(Doc document, bool isAnnotatedOnly)
{
    const auto name = document->sourceName.value();
    std::shared_ptr<IPdfDocument> printed;
    try {
        printed = co_await document->openCurrentContent();
    } catch (...) {
        if (isAnnotatedOnly)
            throw;
        Logger::write(std::current_exception(), true);
    }
    if (!printed) // the disk may be too full to store the latest edits
        co_return co_await document->print(nullptr, name);
    if (isAnnotatedOnly && co_await hasAnnotations(printed))
        co_await deletePagesWithoutAnnotations(printed);
    else if (isAnnotatedOnly && !co_await confirmAllPages(QStringLiteral("print")))
        co_return;
    const auto close = [printed] { printed->dispose(); };
    co_await printed->print(close, name);
}
