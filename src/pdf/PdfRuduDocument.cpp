#include <pdf/PdfRuduDocument.h>

#include <framework/Guard.h>
#include <framework/Logger.h>
#include <framework/Memory.h>
#include <pdf/DocumentChanges.h>
#include <pdf/PageCache.h>
#include <pdf/RuduExtensions.h>
#include <QFile>
#include <services/IFile.h>

namespace {

// Returns an empty value on failure, so that the document can be opened in spite of a damaged entry.
template <class F> auto readOrNothing(F read) -> decltype(read())
{
    try {
        return read();
    } catch (...) {
        RuduExtensions::log(std::current_exception());
        return {};
    }
}

std::shared_ptr<rudu::PDFDoc> openEngine(const QString& path)
{
    try {
        return rudu::PDFDoc::open(path);
    } catch (const rudu::EngineError&) {
        RuduExtensions::log(std::current_exception());
        throw FormatError(QStringLiteral("This file is damaged, or it is not a PDF."));
    }
}

void requirePages(const rudu::PDFDoc& engine)
{
    if (!engine.hasReadablePages())
        throw FormatError(QStringLiteral("The file is damaged: none of its pages can be read."));
}

QString readText(const rudu::Obj& info, const char* key)
{
    return readOrNothing([&] { return info.find(key).asText(); }).value_or(QString());
}

std::optional<QDateTime> readDate(const rudu::Obj& info, const char* key)
{
    const auto date = readOrNothing([&] { return info.find(key).asDate(); });
    return date ? std::optional(date->toUTC()) : std::nullopt;
}

// Whether the document has no changes, neither since it was opened nor from an earlier run of the program. If so, its
// file can be copied instead of writing the document.
bool isUnchanged(const rudu::PDFDoc& document)
{
    return document.revision() == 0 && !document.hasAppendedChanges();
}

rudu::Compaction compactionFor(bool reduceFileSize)
{
    return reduceFileSize ? rudu::Compaction::On : rudu::Compaction::Off;
}

} // namespace

PdfRuduDocument::Ptr PdfRuduDocument::create(
    std::shared_ptr<rudu::PDFDoc> engine, std::shared_ptr<IPrintManager> printManager, std::shared_ptr<IFile> file)
{
    const Ptr document(new PdfRuduDocument(std::move(engine), std::move(printManager), std::move(file)));
    if (!document->isPasswordProtected())
        document->openPages();
    return document;
}

PdfRuduDocument::PdfRuduDocument(
    std::shared_ptr<rudu::PDFDoc> engine, std::shared_ptr<IPrintManager> printManager, std::shared_ptr<IFile> file)
    : _printManager(std::move(printManager)), _isPasswordProtected(engine->isLocked()), _engine(engine),
      _info(std::make_shared<const Info>()), _file(std::move(file))
{
}

PdfRuduDocument::~PdfRuduDocument() = default;

Task<PdfRuduDocument::Ptr> PdfRuduDocument::open(
    std::shared_ptr<IFile> file, bool autoFix, std::shared_ptr<IPrintManager> printManager, bool isUntrusted)
{
    co_await toPool();
    (void)co_await file->openRead(); // waits for the lock of the file, and throws if the file is unreadable
    auto engine = openEngine(file->path());
    if (isUntrusted)
        engine->ignoreRecordedOriginal();
    // A file with many incremental updates is rewritten, so that it opens faster, unless this would invalidate a
    // signature.
    const bool isSlow =
        !engine->isLocked() && engine->hasManyUpdates() && !engine->invalidatesSignature(rudu::Compaction::On);
    // An untrusted file that looks like a working copy of this program is rewritten, too. Otherwise, it would be
    // mistaken for one at the next start.
    const bool claimsToBeWorkingCopy = isUntrusted && engine->hasAppendedChanges();
    const bool isRepairDue =
        autoFix && (engine->wasRepaired() || isSlow || claimsToBeWorkingCopy) && !file->isReadOnly();
    if (!engine->isLocked())
        requirePages(*engine);
    bool hasLostContent = false;
    if (isRepairDue && !engine->isLocked() && repair(*engine, file->path())) {
        hasLostContent = engine->hasLostPages() || engine->invalidatesSignature();
        engine = rudu::PDFDoc::open(file->path());
        if (engine->wasRepaired())
            Logger::write(SeverityLevel::Warning,
                QStringLiteral("PDFRudu has modified the file after removing unused elements."));
    }
    const Ptr document = create(std::move(engine), std::move(printManager), std::move(file));
    if (hasLostContent)
        document->_hasLostContent = true;
    document->_isRepairDue = isRepairDue && document->isPasswordProtected();
    co_return document;
}

bool PdfRuduDocument::repair(rudu::PDFDoc& engine, const QString& path)
{
    try {
        engine.saveAs(path);
        return true;
    } catch (...) {
        // Not fatal, because the document can also be read without the repair.
        RuduExtensions::log(std::current_exception());
        return false;
    }
}

std::shared_ptr<rudu::PDFDoc> PdfRuduDocument::ruduDocument() const
{
    auto engine = _engine.get();
    Guard::isNotDisposed(!engine, "PdfRuduDocument");
    return engine;
}

EngineLock PdfRuduDocument::lockEngine() const
{
    EngineLock engine(ruduDocument());
    Guard::isNotDisposed(isDisposed(), "PdfRuduDocument");
    return engine;
}

void PdfRuduDocument::prepareEdit(std::source_location caller)
{
    try {
        (void)pageCache(); // throws if the document still needs its password
        ruduDocument()->prepareChanges();
    } catch (...) {
        RuduExtensions::log(std::current_exception(), caller);
        throw;
    }
}

void PdfRuduDocument::edit(const EditWork& work, std::source_location caller)
{
    prepareEdit(caller);
    const EditWork prepared = [&](rudu::PDFDoc& engine, DocumentChanges& changes) {
        updateAfterRepair(engine, changes);
        work(engine, changes);
    };
    reportChanges(prepared, caller);
}

void PdfRuduDocument::updateAfterRepair(const rudu::PDFDoc& engine, DocumentChanges& changes)
{
    if (_isRepairHandled || !engine.wasRepaired())
        return;
    _isRepairHandled = true;
    _hasLostContent = engine.hasLostPages();
    for (const auto& page : livePages())
        page->updateAfterRepair(changes);
}

void PdfRuduDocument::reportChanges(const EditWork& work, std::source_location caller)
{
    DocumentChanges changes;
    try {
        const EngineLock engine = lockEngine();
        work(*engine, changes);
    } catch (...) {
        RuduExtensions::log(std::current_exception(), caller);
        changes.raise(*this);
        throw;
    }
    changes.raise(*this);
}

void PdfRuduDocument::openPages()
{
    const EngineLock engine = lockEngine();
    // Reads the pages first, because this may detect damage, which the queries below report.
    _pages.set(std::make_shared<PageCache>(weak_from_this(), *engine));
    _hasLostContent = engine->hasLostPages();
    _isRepairHandled = engine->wasRepaired();
}

std::vector<std::shared_ptr<PdfRuduPage>> PdfRuduDocument::livePages() const
{
    const auto cache = _pages.get();
    return cache ? *cache->pages() : PageCache::Pages();
}

std::shared_ptr<PageCache> PdfRuduDocument::pageCache() const
{
    auto cache = _pages.get();
    Guard::isNotDisposed(isDisposed(), "PdfRuduDocument");
    Guard::isValid(cache != nullptr, QStringLiteral("The document is locked."));
    return cache;
}

std::shared_ptr<PdfRuduPage> PdfRuduDocument::livePage(quint32 pageNumber) const
{
    const auto pages = pageCache()->pages();
    Guard::isBetween(pageNumber, quint32(1), quint32(pages->size()), "pageNumber",
        QStringLiteral("Page %1 is not within range [1, %2]").arg(pageNumber).arg(pages->size()));
    return (*pages)[pageNumber - 1];
}

std::shared_ptr<PdfRuduPage> PdfRuduDocument::findPage(int pageNumber) const
{
    const auto cache = _pages.get();
    const auto pages = cache ? cache->pages() : nullptr;
    return pages && pageNumber > 0 && std::size_t(pageNumber) <= pages->size() ? (*pages)[std::size_t(pageNumber - 1)]
                                                                               : nullptr;
}

std::shared_ptr<PdfRuduPage> PdfRuduDocument::livePage(const std::shared_ptr<IPdfPage>& page) const
{
    const auto ruduPage = std::dynamic_pointer_cast<PdfRuduPage>(page);
    if (ruduPage && findPage(int(ruduPage->pageNumber())) == ruduPage)
        return ruduPage;
    throw ArgumentError(QStringLiteral("The page is not one of this document."), QStringLiteral("page"));
}

quint32 PdfRuduDocument::pageCount() const
{
    const auto cache = _pages.get();
    return cache ? quint32(cache->pages()->size()) : 1;
}

void PdfRuduDocument::initialize()
{
    if (isDisposed()) {
        const InvalidOperationError error(QStringLiteral("Cannot initialize a disposed RuduDocument"));
        Logger::write(std::make_exception_ptr(error), false);
        throw error;
    }
    const EngineLock engine = lockEngine();
    if (!_isInitialized)
        readContent(*engine);
    _isInitialized = true;
}

void PdfRuduDocument::readContent(const rudu::PDFDoc& engine)
{
    if (const auto pages = _pages.get())
        PageCache::readAhead(pages);
    // The strings of a locked document are still encrypted. They are read after it was unlocked.
    const rudu::Obj info = engine.isLocked() ? rudu::Obj() : engine.info();
    _info.set(std::make_shared<const Info>(Info{
        readText(info, "Author"), readText(info, "Title"), readDate(info, "CreationDate"), readDate(info, "ModDate")}));
}

bool PdfRuduDocument::setPassword(const QString& password)
{
    {
        const EngineLock engine = lockEngine();
        if (password.isNull() || !readOrNothing([&] { return engine->unlock(password); }))
            return false;
        if (_pages.get())
            return true;
        requirePages(*engine);
        openPages();
        if (isInitialized())
            readContent(*engine);
    }
    if (const auto engine = ruduDocument(); _isRepairDue && repair(*engine, _file.get()->path()))
        _hasLostContent = _hasLostContent || engine->invalidatesSignature();
    return true;
}

void PdfRuduDocument::dispose()
{
    auto engine = _engine.get();
    auto pages = _pages.get();
    _engine.set(nullptr);
    _pages.set(nullptr);
    // Destroys the document on the thread pool, because that takes a while for a long document, and the caller may be
    // on the UI thread. Only after that, the memory can be returned to the system.
    runOnPool([engine = std::move(engine), pages = std::move(pages)]() mutable {
        pages.reset();
        engine.reset();
        returnFreeMemory();
    });
}

std::shared_ptr<IPdfPage> PdfRuduDocument::getPage(quint32 pageNumber)
{
    // Until the password is entered, `pageCount` is 1, but there is no page object.
    const bool isLocked = !isDisposed() && !_pages.get();
    return isLocked && pageNumber == 1 ? nullptr : livePage(pageNumber);
}

std::vector<std::shared_ptr<IPdfPage>> PdfRuduDocument::getPages()
{
    auto pages = livePages();
    return {std::move_iterator(pages.begin()), std::move_iterator(pages.end())};
}

Task<QByteArray> PdfRuduDocument::renderThumbnail(
    quint32 pageNumber, quint32 width, quint32 height, std::stop_token token)
{
    if (!isInitialized())
        co_return QByteArray();
    Guard::isBetween(pageNumber, quint32(0), pageCount(), "pageNumber",
        QStringLiteral("pageNumber %1 > Pagecount %2").arg(pageNumber).arg(pageCount()));
    if (const auto page = getPage(pageNumber))
        co_return co_await page->renderThumbnail(
            width, height, /*includeAnnotations=*/true, /*invertColor=*/false, std::move(token));
    co_return QByteArray();
}

Task<> PdfRuduDocument::save(std::stop_token token, bool reduceFileSize)
{
    const auto self = shared_from_this();
    const auto lock = co_await _saveLock.lock(std::move(token));
    co_await toPool();
    const auto engine = ruduDocument();
    if (!reduceFileSize && !engine->isModified())
        co_return;
    const auto file = _file.get();
    Guard::isValid(file != nullptr, QStringLiteral("The document has no file yet: save it under a name."));
    engine->saveAs(file->path(), compactionFor(reduceFileSize));
}

Task<bool> PdfRuduDocument::saveChanges()
{
    const auto self = shared_from_this();
    const auto lock = co_await _saveLock.lock();
    co_await toPool();
    const auto engine = ruduDocument();
    const auto file = _file.get();
    Guard::isValid(file != nullptr, QStringLiteral("The document has no file yet: save it under a name."));
    co_return engine->saveChanges(file->path());
}

bool PdfRuduDocument::losesContent(bool reduceFileSize) const
{
    const auto engine = ruduDocument();
    return (reduceFileSize || !isUnchanged(*engine)) && engine->losesContent(compactionFor(reduceFileSize));
}

bool PdfRuduDocument::invalidatesSignature(bool reduceFileSize) const
{
    const auto engine = ruduDocument();
    return (reduceFileSize || !isUnchanged(*engine)) && engine->invalidatesSignature(compactionFor(reduceFileSize));
}

bool PdfRuduDocument::keepsRemovedContent() const
{
    const auto engine = ruduDocument();
    return !isUnchanged(*engine) && engine->keepsRemovedContent();
}

Task<> PdfRuduDocument::writeTo(QIODevice& copy, bool reduceFileSize)
{
    const auto self = shared_from_this();
    co_await toPool();
    const auto engine = ruduDocument();
    if (const auto file = _file.get(); file && !reduceFileSize && isUnchanged(*engine)) {
        const auto lock = co_await _saveLock.lock(); // prevents concurrent changes of the file
        co_return co_await file->copyTo(copy);
    }
    engine->write(copy, compactionFor(reduceFileSize));
}

Task<> PdfRuduDocument::saveAs(std::shared_ptr<IFile> target)
{
    Guard::isNotNull(target, "target");
    const auto self = shared_from_this();
    const auto lock = co_await _saveLock.lock();
    co_await toPool();
    ruduDocument()->saveAs(target->path());
    _file.set(std::move(target));
}

void PdfRuduDocument::setFileLocation(std::shared_ptr<IFile> moved)
{
    Guard::isNotNull(moved, "moved");
    if (const auto engine = _engine.get())
        engine->setWorkingCopyPath(moved->path()); // used to open the file again if its disk was disconnected
    _file.set(std::move(moved));
}

Task<> PdfRuduDocument::copyTo(std::shared_ptr<IFile> target)
{
    Guard::isNotNull(target, "target");
    const auto self = shared_from_this();
    const auto lock = co_await _saveLock.lock();
    co_await toPool();
    Guard::isNotDisposed(isDisposed(), "PdfRuduDocument");
    const auto file = _file.get();
    Guard::isValid(file != nullptr, QStringLiteral("The document has no file yet: save it under a name."));
    QFile source(file->path());
    if (!source.open(QIODevice::ReadOnly))
        throw StorageError(QStringLiteral("Cannot read “%1”: %2").arg(file->path(), source.errorString()));
    co_await target->copyFrom(source);
}
