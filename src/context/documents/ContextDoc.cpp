#include <context/documents/ContextDoc.h>

#include <document/IPdfPage.h>
#include <document/MarkupHistory.h>
#include <document/SearchQueries.h>
#include <framework/Delay.h>
#include <framework/Logger.h>
#include <framework/Steps.h>
#include <framework/UiEvents.h>

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

bool hasAny(IPdfDocForView& document, const AnnotationSearchQuery& query)
{
    const auto hasMatch = [&](const auto& page) {
        return page->hasAnnotations() && !page->searchAnnotations(query).empty();
    };
    return std::ranges::any_of(document.getPages(), hasMatch);
}

// Matches annotations of this author, and those without an author. With `lastDate`, ignores newer ones.
AnnotationSearchQuery annotationsBy(const QString& author, const QDateTime& lastDate = {})
{
    const auto isOwn = [=](const IPdfAnnotation& annotation) {
        const auto* const markup = dynamic_cast<const IPdfMarkup*>(&annotation);
        return markup && (markup->author().isEmpty() || markup->author() == author)
            && (!lastDate.isValid() || markup->dateCreated().value_or(lastDate) <= lastDate);
    };
    return AnnotationSearchQuery(isOwn);
}

// Whether the date or the size of the file differs from these values. Returns false if the file no longer exists.
Task<bool> isChangedSince(std::shared_ptr<IFile> file, QDateTime date, quint64 size)
{
    const auto newDate = co_await file->getDateModified();
    co_return newDate.isValid() && (newDate != date || co_await file->getSize() != size);
}

} // namespace

ContextDoc::ContextDoc(IContextDocDelegate& owner, const ContextDocStub& stub)
    : DataEditor(stub.isTemporary && stub.isModified), isSelected(stub.isSelected), _owner(owner),
      _dataLock(owner.dataLock()), _isTemporary(stub.isTemporary), _sourceKey(stub.sourceKey), _fileName(stub.fileName)
{
    const auto updateUnsavedChanges = [this] { _hasUnsavedChanges.set(isModified() || openEditors.isTyping()); };
    _subscriptions.push_back(changeCount.attachAndNotify([this, updateUnsavedChanges](auto&&...) {
        docDataChanged();
        updateUnsavedChanges();
    }));
    _subscriptions.push_back(openEditors.typingChanged.subscribe([this, updateUnsavedChanges] {
        if (!openEditors.isTyping())
            endReplacingStep();
        updateUnsavedChanges();
    }));
}

ContextDoc::~ContextDoc()
{
    _closing.request_stop();
}

Task<std::shared_ptr<ContextDoc>> ContextDoc::create(IContextDocDelegate& owner, ContextDocStub stub,
    std::shared_ptr<UserPdfFile> sourceFile, quint32 maxHistoryStates, std::shared_ptr<IDirectory> scratchDir,
    std::shared_ptr<IPdfService> pdfService)
{
    const auto doc = co_await restore(
        owner, std::move(stub), std::move(sourceFile), maxHistoryStates, std::move(scratchDir), std::move(pdfService));
    const auto open = [&] { return doc->openPdf(); };
    co_await doc->_scratch->runWithCrashMark(open);
    co_return doc;
}

Task<std::shared_ptr<ContextDoc>> ContextDoc::restore(IContextDocDelegate& owner, ContextDocStub stub,
    std::shared_ptr<UserPdfFile> sourceFile, quint32 maxHistoryStates, std::shared_ptr<IDirectory> scratchDir,
    std::shared_ptr<IPdfService> pdfService)
{
    co_await toUi();
    const auto doc = makeShared<ContextDoc>(owner, stub);
    co_await doc->setMaxHistoryCount(maxHistoryStates);

    const auto directory = co_await scratchDir->createOrOpenDirectory(stub.sourceKey);
    doc->_scratch = std::make_shared<DocumentScratch>(directory, std::move(pdfService));
    co_await doc->initializeScratch(std::move(sourceFile), stub);
    if (const auto& damaged = doc->_scratch->damagedFile())
        owner.alertEditsLost(doc->sourceName.value(), damaged->path());
    const bool isWithoutSource = !doc->_sourceFile;
    if (doc->_scratch->hasEdits() || (isWithoutSource && (stub.isModified || doc->_scratch->isSavedInTempFolder())))
        doc->forceHasChanges();
    doc->_mayOverwriteSource = doc->_scratch->mayOverwriteSource();
    doc->_thumbCache = doc->createThumbCache(directory);
    co_return doc;
}

Task<> ContextDoc::openPdf()
{
    const auto pdf = co_await _scratch->openPdfFromScratch();
    co_await toUi();
    _pdf = pdf;
    if (_pdf->hasLostContent() && !_mayOverwriteSource)
        _scratch->detachFromSource();
    if (isPasswordProtected())
        _thumbCache = createThumbCache(nullptr); // in memory only, because thumbnails on the disk are not encrypted
    if (_isTemporary)
        // Must finish before the caller deletes the temporary file from which the working copy was created.
        co_await _scratch->flushNewCopy();
    else
        flushScratch().forget();
}

std::shared_ptr<ThumbCache> ContextDoc::createThumbCache(std::shared_ptr<IDirectory> directory)
{
    const auto renderThumb = [weak = std::weak_ptr(sharedFrom(this))](quint32 page, quint32 width, quint32 height,
                                 std::stop_token token) { return renderThumbnail(weak, page, width, height, token); };
    return std::make_shared<ThumbCache>(renderThumb, std::move(directory));
}

Task<> ContextDoc::initializeScratch(std::shared_ptr<UserPdfFile> sourceFile, ContextDocStub stub)
{
    if (!sourceFile) {
        if (!co_await _scratch->initializeScratchFileFromScratchDir())
            throw NotFoundError(QStringLiteral("Unable to initialize scratch file from scratch directory"));
        _sourceName.set(_fileName);
        co_return;
    }
    // A new document keeps its own name, because its source is a temporary file with a generated name.
    if (!_isTemporary)
        _fileName = sourceFile->name;
    _sourceName.set(_fileName);
    const auto file = stub.isSourceUnresponsive ? nullptr : sourceFile->data;
    if (!_isTemporary && file)
        co_await readFileAttributes(file); // before copying, so that a later change by another program is detected
    if (co_await _scratch->initialize(file, stub.isModified)) {
        _sourceFile = std::move(sourceFile);
        if (_isTemporary)
            co_return;
        _sourcePath.set(_sourceFile->path);
        if (!_dateModified.value().isValid()) // the disk is disconnected, or does not respond
            _dateModified.set(_scratch->sourceDate());
        co_return;
    }
    // Another program has changed the file, but the working copy is still needed. So the working copy becomes a
    // separate document with a new key, and the changed file keeps the old key.
    _isTemporary = true;
    _formerFile = std::move(sourceFile);
    _sourceKey = QUuid::createUuid().toString(QUuid::WithoutBraces);
    co_await _scratch->rename(_sourceKey);
    const bool isSourceDamaged = !_scratch->hasEdits();
    if (isSourceDamaged)
        co_await _scratch->recordEdits(true); // so that the document counts as unsaved
    co_await toUi();
    isSourceDamaged ? _owner.alertSourceDamaged(_fileName) : _owner.alertNewVersion(_fileName);
}

ContextDocStub ContextDoc::stub() const
{
    return {isSelected, _isTemporary, isModified(), _sourceKey, _fileName};
}

QString ContextDoc::folder() const
{
    const QString path = _formerFile ? _formerFile->path : _sourcePath.value();
    return path.isEmpty() ? QString() : QFileInfo(path).path();
}

Task<> ContextDoc::ensurePdfDocIsReady()
{
    const auto self = sharedFrom(this);
    const auto lock = co_await _openingLock.lock();
    co_await toUi();
    if (isReady() || _isDisposed)
        co_return;
    const auto makeReady = [this] { return this->makeReady(); };
    co_await _scratch->runWithCrashMark(makeReady);
}

Task<> ContextDoc::makeReady()
{
    if (!_pdf)
        co_await openPdf();
    if (_isTemporary)
        co_await readFileAttributes(_scratch->scratchFile());
    if (isPasswordProtected() && !co_await tryPassword(_password)) {
        if (_fileName.isEmpty())
            _sourceName.set(QStringLiteral("Password Locked"));
        _loadingState.set(DocLoadingState::PasswordRequired);
        co_await _scratch->removeCrashMark();
        co_return;
    }
    co_await toPool();
    _pdf->initialize();
    co_await toUi();
    // Called before the user can add annotations, because it checks whether the current version of the file has any.
    _oldVersion = co_await findOldVersionWithAnnotations();
    subscribeToPdf();
    _title.set(_pdf->title());
    _pageCount.set(_pdf->pageCount());
    if (_fileName.isEmpty())
        _fileName = _pdf->title();
    _sourceName.set(_fileName);
    protectSource(_pdf->hasLostContent());
    pushStub(isModified());
    _loadingState.set(_pdf->pageCount() == 0 ? DocLoadingState::Blank : DocLoadingState::Ready);
}

// Returns the previous version of the file if it has annotations of the user, but the current version has no
// annotations at all. Otherwise returns null. Programs such as LaTeX generate the whole file again, without
// annotations. A new version with annotations was probably created from the old one on another computer.
Task<std::shared_ptr<IFile>> ContextDoc::findOldVersionWithAnnotations()
{
    const auto oldVersion = co_await _scratch->findOldVersion();
    if (!oldVersion)
        co_return nullptr;
    const auto ownAnnotations = annotationsBy(currentAuthor());
    try {
        co_await toPool();
        bool areOnlyInOldVersion = !hasAny(*_pdf, AnnotationSearchQuery().isMarkup());
        // If an earlier run has crashed, the old version is not opened, because that may have caused the crash.
        if (areOnlyInOldVersion && !mayHaveCausedCrash()) {
            const auto old = co_await _scratch->openCopy(oldVersion, _password);
            const bool isLocked = old->isPasswordProtected() && !old->setPassword(_password);
            areOnlyInOldVersion = isLocked || hasAny(*old, ownAnnotations);
            old->dispose();
        }
        if (areOnlyInOldVersion)
            co_return oldVersion;
        co_await oldVersion->remove(true);
        co_return nullptr;
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
    co_return oldVersion; // it could not be checked, so it may have annotations
}

// Whether the working copy may be the only file with annotations that the user has saved. Checks only whether the
// source file has changed, because reading it may take long. `findOldVersionWithAnnotations` compares the content when
// the file is opened again.
Task<bool> ContextDoc::mayBeLastWithAnnotations()
{
    const auto source = _isTemporary || mayLoseAnnotations ? nullptr : _sourceFile;
    if (!source)
        co_return false;
    try {
        const auto isChanged = isChangedSince(source->data, dateModified.value(), fileSize.value());
        // If the disk does not respond in time, the file counts as changed.
        if (co_await isDoneWithin(500ms, isChanged) && !co_await isChanged)
            co_return false;
        if (!isReady())
            co_return true;
        // Ignores annotations that were never saved, because the user has chosen to discard them.
        const auto query = annotationsBy(currentAuthor(), isModified() ? dateModified.value() : QDateTime());
        co_await toPool();
        co_return hasAny(*_pdf, query);
    } catch (...) {
        Logger::write(std::current_exception(), true);
        co_return true;
    }
}

Task<> ContextDoc::prepareEdits()
{
    const auto self = sharedFrom(this);
    if (!isReady() || std::exchange(_isPrepared, true))
        co_return;
    const auto pdf = _pdf;
    co_await toPool();
    pdf->prepareEdits();
}

// Detaches the document from its file if a save would lose content of the file. Another program may still recover that
// content, or the file may still be downloading.
void ContextDoc::protectSource(bool wouldLoseContent)
{
    if (!wouldLoseContent || std::exchange(_mayOverwriteSource, true))
        return;
    _isTemporary = true;
    forceHasChanges();
}

void ContextDoc::subscribeToPdf()
{
    const auto forward = [this]<class... A>(const Event<A...>& event, const Event<A...>& target) {
        _subscriptions.push_back(subscribeOnUi(event, [&target](A... arguments) { target(arguments...); }));
    };
    _subscriptions.push_back(subscribeOnUi(_pdf->docModified, [this] { onModified(); }));
    _subscriptions.push_back(subscribeOnUi(
        _pdf->pageAppearanceChanged, [this](const std::set<quint32>& pages) { invalidatePageAppearance(pages); }));
    _subscriptions.push_back(subscribeOnUi(_pdf->docLayoutModified, [this] {
        invalidateMovedThumbs();
        _pageCount.set(_pdf->pageCount());
        onModified();
        docLayoutModified();
    }));
    invalidateMovedThumbs();
    forward(_pdf->bookmarkAdded, bookmarkAdded);
    forward(_pdf->bookmarkModified, bookmarkModified);
    forward(_pdf->bookmarkRemoved, bookmarkRemoved);
}

// Discards the thumbnails of page numbers that now refer to another page, or to a rotated one. Must run before the new
// layout is reported to listeners.
void ContextDoc::invalidateMovedThumbs()
{
    std::vector<PageWithRotation> pages;
    pages.reserve(_pdf->pageCount());
    for (auto& page : _pdf->getPages()) {
        const PageRotation rotation = page->rotation();
        pages.emplace_back(std::move(page), rotation);
    }
    const auto before = std::exchange(_pagesOfThumbs, std::move(pages));
    if (before.empty())
        return;
    std::set<quint32> moved;
    for (std::size_t i = 0; i < std::max(before.size(), _pagesOfThumbs.size()); ++i)
        if (i >= before.size() || i >= _pagesOfThumbs.size() || before[i] != _pagesOfThumbs[i])
            moved.insert(quint32(i + 1));
    _thumbCache->invalidateThumbs(moved);
}

Task<> ContextDoc::readFileAttributes(std::shared_ptr<IFile> file)
{
    const auto self = sharedFrom(this);
    co_await toPool();
    const auto created = file->dateCreated();
    const auto modified = co_await file->getDateModified();
    const auto size = co_await file->getSize();
    co_await toUi();
    _dateCreated.set(created);
    _dateModified.set(modified);
    _fileSize.set(size);
}

Task<bool> ContextDoc::tryPassword(QString password)
{
    const auto pdf = _pdf;
    co_await toPool();
    co_return pdf->setPassword(password);
}

Task<bool> ContextDoc::unlock(QString password)
{
    const auto self = sharedFrom(this);
    if (!co_await tryPassword(password))
        co_return false;
    co_await toUi();
    _password = password;
    co_await ensurePdfDocIsReady();
    co_return true;
}

Task<QByteArray> ContextDoc::renderThumbnail(
    std::weak_ptr<ContextDoc> weak, quint32 pageNumber, quint32 width, quint32 height, std::stop_token token)
{
    const auto doc = weak.lock();
    if (!doc || (!doc->_pdf && doc->mayHaveCausedCrash()))
        co_return QByteArray();
    try {
        co_await doc->ensurePdfDocIsReady();
        co_return co_await doc->_pdf->renderThumbnail(pageNumber, width, height, token);
    } catch (...) {
        co_return QByteArray(); // the page is shown without a thumbnail
    }
}

Task<> ContextDoc::refreshPages(std::set<quint32> pages)
{
    const auto self = sharedFrom(this);
    co_await toUi();
    _thumbCache->invalidateThumbs(pages);
    pageAppearanceChanged(ReadOnlySet(std::make_shared<const std::set<quint32>>(std::move(pages))));
}

Task<> ContextDoc::refreshStructure(StructureChangedArgs args)
{
    const auto self = sharedFrom(this);
    co_await toUi();
    docStructureChanged(args);
}

void ContextDoc::attachView(IDocumentView& view)
{
    _view = &view;
    _loadingState.set(DocLoadingState::Opened);
    if (const auto oldVersion = std::exchange(_oldVersion, nullptr))
        withLoggedFailure(_owner.openOldVersion(oldVersion, sharedFrom(this))).forget();
}

void ContextDoc::detachView(const IDocumentView& view)
{
    Guard::isTrue(_view == &view, QStringLiteral("Not the current view"), "view");
    _loadingState.set(DocLoadingState::Ready);
    _view = nullptr;
}

ScopedRelease ContextDoc::beginClosing()
{
    _closings.set(_closings.value() + 1);
    return ScopedRelease([self = sharedFrom(this)] { self->_closings.set(self->_closings.value() - 1); });
}

Task<> ContextDoc::dispose()
{
    const auto self = sharedFrom(this);
    closeEditor();
    _closing.request_stop();
    openEditors.cancelDelayedStore();
    const auto openingLock = co_await _openingLock.lock();
    const auto editLock = co_await lockEdits();
    const auto scratchLock = co_await lockScratch();
    co_await toUi();
    if (std::exchange(_isDisposed, true))
        co_return;
    const bool keepsOldVersion = co_await mayBeLastWithAnnotations();
    _subscriptions.clear();
    _pagesOfThumbs.clear();
    pageJumps = {};
    clearHistory(); // before `_pdf` is disposed, because the history references its objects
    if (_pdf)
        _pdf->dispose();
    _sourceFile = nullptr;
    _loadingState.set(DocLoadingState::Closed);
    co_await _thumbCache->clearCache();
    co_await _scratch->dispose(keepsOldVersion);
}

PaperSize ContextDoc::getPaperSize(quint32 pageNumber)
{
    return getPage(pageNumber)->paperSize();
}

void ContextDoc::searchText(const QString& pattern, bool isCaseSensitive, bool matchWord,
    const std::function<void(const DocumentSearchResult&)>& found, std::stop_token token)
{
    _pdf->searchText(pattern, isCaseSensitive, matchWord, found, std::move(token));
}

std::vector<std::shared_ptr<IPdfBookmark>> ContextDoc::searchBookmarks(const std::shared_ptr<IPdfBookmark>& parent)
{
    return _pdf->searchBookmarks(parent);
}

std::vector<std::shared_ptr<IPdfPage>> ContextDoc::searchPages(const PageSearchQuery& query)
{
    return _pdf->searchPages(query);
}

MarkupHistoryData ContextDoc::getMarkupHistory(const MarkupHistoryFilters& filters, std::stop_token token)
{
    return _pdf->getMarkupHistory(filters, std::move(token));
}

Task<> ContextDoc::print(std::function<void()> printCompletedCallback, QString documentName)
{
    return _pdf->print(std::move(printCompletedCallback), std::move(documentName));
}
