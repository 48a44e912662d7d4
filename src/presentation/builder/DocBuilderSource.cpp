#include <presentation/builder/DocBuilderSource.h>

#include <context/documents/IDocuments.h>
#include <context/files/IFiles.h>
#include <document/IPdfPage.h>
#include <framework/ScopedRelease.h>
#include <presentation/dialogs/PasswordPromptFormViewModel.h>
#include <QUuid>

namespace {

// Creates a folder for thumbnails below the program's temporary folder, which is emptied when the program starts.
// Returns null for a protected document, because its thumbnails must not be written to the disk.
Task<std::shared_ptr<IDirectory>> createThumbsFolder(IFileService& storage, bool isProtected)
{
    if (isProtected)
        co_return nullptr;
    const auto all = co_await storage.temporaryStore()->createOrOpenDirectory(QStringLiteral("DocumentBuilderThumbs"));
    co_return co_await all->createOrOpenDirectory(QUuid::createUuid().toString(QUuid::WithoutBraces));
}

Task<> close(DocBuilderSourceManager::Source source)
{
    source->pdf->dispose();
    co_await source->cache->clearCache();
}

} // namespace

DocBuilderSourceManager::DocBuilderSourceManager(Presentation& presentation) : _presentation(presentation)
{
    _tabsChanged = presentation.context.documents().tabbedDocs().changed.subscribe([this](const auto& change) {
        if (change.action == CollectionAction::Remove)
            for (const Tab& tab : change.oldItems)
                onTabClosed(tab);
    });
}

void DocBuilderSourceManager::onTabClosed(const Tab& tab)
{
    const auto file = tab->sourceFile();
    if (!file || tab->savingState.value() != LoadingState::LoadSuccessful) // closed without saving
        return;
    updateVersion(file->path, *tab);
    if (tab == _copy.tab.lock())
        _copy.savedFile = file->data;
}

void DocBuilderSourceManager::updateVersion(const QString& path, ContextDoc& tab)
{
    if (const quint64 revision = tab.pageCount.value() > 0 ? tab.getPage(1)->revision() : 0)
        _versions[path] = tab.docId.toString() + QString::number(revision);
}

DocBuilderSourceManager::Tab DocBuilderSourceManager::findTab(const QString& path) const
{
    const auto& documents = _presentation.context.documents();
    const Tab copied = path == _copy.path ? _copy.tab.lock() : nullptr;
    const Tab tab = documents.tabbedDocs().contains(copied) ? copied : documents.findTab(path);
    return tab && tab->isReady() ? tab : nullptr;
}

Task<DocBuilderSourceManager::Source> DocBuilderSourceManager::getOrOpen(std::shared_ptr<IFile> file)
{
    if (file->path() == _copy.path && _copy.savedFile)
        file = _copy.savedFile;
    const QString path = file->path();
    const Tab tab = findTab(path);
    if (tab) {
        co_await tab->openEditors.finish();
        const auto editLock = co_await tab->lockEdits(); // waits for a running edit, which may take seconds
        updateVersion(path, *tab);
    }
    const QString version = _versions.try_emplace(path, path).first->second;
    auto known = _sources.find(version);
    if (known == _sources.end())
        known = _sources.emplace(version, open(std::move(file), tab)).first;
    const auto opening = known->second;
    std::exception_ptr failure;
    try {
        if (auto source = co_await opening)
            co_return source;
    } catch (...) {
        failure = std::current_exception();
    }
    _sources.erase(version); // so that the next call tries again
    if (failure)
        std::rethrow_exception(failure);
    co_return nullptr;
}

Task<DocBuilderSourceManager::Source> DocBuilderSourceManager::open(std::shared_ptr<IFile> file, Tab tab)
{
    const auto pdf = co_await _presentation.context.files().openPdf(file, tab);
    bool isOpen = false;
    const ScopedRelease disposal([&] {
        if (!isOpen)
            pdf->dispose();
    });
    const bool isProtected = pdf->isPasswordProtected();
    if (isProtected && !tab && !co_await unlock(pdf, file->name()))
        co_return nullptr;
    co_await toPool();
    pdf->initialize();
    co_await toUi();
    Guard::isValid(pdf->pageCount() > 0, QStringLiteral("It has no pages."));
    const auto render = [pdf](quint32 page, quint32 width, quint32 height, std::stop_token token) {
        return pdf->renderThumbnail(page, width, height, std::move(token));
    };
    const auto folder = co_await createThumbsFolder(*_presentation.storage, isProtected);
    co_await toUi();
    isOpen = true;
    co_return std::make_shared<const DocBuilderSource>(file, pdf, std::make_shared<ThumbCache>(render, folder));
}

Task<bool> DocBuilderSourceManager::unlock(std::shared_ptr<IPdfDocument> pdf, QString fileName)
{
    const auto prompt = makeShared<PasswordPromptFormViewModel>(pdf);
    prompt->setTitle(QStringLiteral("%1 IS PROTECTED").arg(fileName.toUpper()));
    try {
        co_await _presentation.main.modal().enqueue(prompt);
    } catch (const CanceledError&) { // the user has closed the prompt without entering the password
    }
    co_return prompt->isUnlocked();
}

void DocBuilderSourceManager::closeAllExcept(const std::set<Source>& used)
{
    std::erase_if(_sources, [&](const auto& entry) {
        const Task<Source>& opening = entry.second;
        if (!opening.isDone() || opening.isFailed())
            return false;
        const Source source = opening.result();
        if (!source || used.contains(source))
            return false;
        withLoggedFailure(close(source)).forget();
        return true;
    });
}
