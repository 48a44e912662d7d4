#include <context/documents/DocumentsController.h>

#include <context/analytics/IAnalytics.h>
#include <context/settings/ISettings.h>
#include <framework/KnownValue.h>
#include <framework/Logger.h>
#include <framework/SafeName.h>

Task<IDocuments::DocumentResponse> DocumentsController::createContextDoc(
    std::shared_ptr<UserPdfFile> file, ContextDocStub stub)
{
    Guard::isValid(
        _scratchDirectory != nullptr, QStringLiteral("Context must be initialized before using this function."));
    if (const auto takeover = co_await DataLock::findTakeover(dataLock()); !takeover.isEmpty())
        throw StorageError(takeover + QStringLiteral(" Close it here, and start it again."));
    const auto scratchLock = co_await _scratchLock.lock(stub.sourceKey);
    const auto workingCopy = stub.sourceKey + u'/' + DocumentScratch::fileName;
    const bool isNew = !co_await _scratchDirectory->exists(workingCopy);
    std::exception_ptr failure;
    try {
        co_return co_await ContextDoc::create(*this, stub, file, context().settings().maxHistoryStates.value(),
            _scratchDirectory, serviceFactory().createPdfService());
    } catch (...) {
        failure = std::current_exception();
    }
    // Removes the new working copy, because the next start would restore it as a document with unsaved edits.
    if (isNew)
        co_await _scratchDirectory->remove(workingCopy);
    std::rethrow_exception(failure);
}

Task<IDocuments::DocumentResponse> DocumentsController::createAndSelectContextDoc(
    QString title, quint32 pageCount, PaperSize size, ColorComponents backgroundColor)
{
    return createBlank(title, pageCount, size, backgroundColor, u'#' + backgroundColor.hexRgb());
}

Task<IDocuments::DocumentResponse> DocumentsController::createAndSelectContextDoc(
    QString title, quint32 pageCount, PaperSize size, PageOverlayMode backgroundPattern)
{
    return createBlank(title, pageCount, size, backgroundPattern, enumeratorName(backgroundPattern));
}

template <class Background>
Task<IDocuments::DocumentResponse> DocumentsController::createBlank(
    QString title, quint32 pageCount, PaperSize size, Background background, QString backgroundName)
{
    const auto file = co_await createTemporaryFile(QStringLiteral("NewDocument"));
    co_await serviceFactory().createPdfService()->createPdf(
        file, title, getCurrentAuthor(), pageCount, size, background);
    const auto label =
        QStringLiteral("%1.%2.%3").arg(QString::number(pageCount), enumeratorName(size.type()), backgroundName);
    context().analytics().trackEvent(AnalyticsCategory::Document, QStringLiteral("Create.Blank"), label);
    co_return co_await openTemporaryFile(file, title);
}

Task<IDocuments::DocumentResponse> DocumentsController::createAndSelectContextDoc(
    QString title, quint32 pageCount, std::shared_ptr<IFile> source)
{
    Guard::isNotNull(source, "source");
    const auto file = co_await createTemporaryFile(title);
    if (UserFile::determineIsPdf(*source)) {
        co_await source->copyTo(file);
        context().analytics().trackEvent(AnalyticsCategory::Document, QStringLiteral("Create.FromPdf"));
        co_await userActivity().untilIdle();
        co_return co_await openTemporaryFile(file, title, /*isModified=*/false);
    }
    try {
        co_await serviceFactory().createPdfService()->createPdfFromImage(
            source, title, getCurrentAuthor(), pageCount, file);
    } catch (...) {
        Logger::write(std::current_exception(), true);
        co_return ContextResponseType::Failed;
    }
    context().analytics().trackEvent(
        AnalyticsCategory::Document, QStringLiteral("Create.FromImage"), source->extension());
    co_await userActivity().untilIdle();
    co_return co_await openTemporaryFile(file, title);
}

Task<std::shared_ptr<IFile>> DocumentsController::createTemporaryFile(QString title)
{
    return serviceFactory().temporaryStorage()->createFile(
        QStringLiteral("NewFiles/%1.pdf").arg(safeFileName(title)), CollisionOption::GenerateUniqueName);
}

// Opens the file as a new document, and then deletes it, because the working copy replaces it. If `isModified` is
// false, the document can be closed without saving until it is edited.
Task<IDocuments::DocumentResponse> DocumentsController::openTemporaryFile(
    std::shared_ptr<IFile> file, QString name, bool isModified)
{
    const ContextDocStub stub{.isModified = isModified,
        .sourceKey = QUuid::createUuid().toString(QUuid::WithoutBraces),
        .fileName = name.isEmpty() ? file->name() : name};
    const auto doc = (co_await createContextDoc(UserPdfFile::create(file), stub)).result;
    doc->setSourceFile(nullptr);
    co_await file->remove(true);
    co_await tabDocument(doc);
    const auto selection = co_await selectDocument(doc->docId);
    if (!selection.isSuccessful())
        co_return ContextResponseType::Failed;
    co_return doc;
}
