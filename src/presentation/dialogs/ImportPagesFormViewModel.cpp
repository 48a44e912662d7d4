#include <presentation/dialogs/ImportPagesFormViewModel.h>

#include <context/files/IFiles.h>
#include <context/INotification.h>
#include <framework/ScopedRelease.h>
#include <presentation/RunCommand.h>

ImportPagesFormViewModel::ImportPagesFormViewModel(
    IAppContext& context, std::shared_ptr<ContextDoc> target, int neighbour)
    : selectedPlacement({BeforeOrAfter::Before, BeforeOrAfter::After},
          [neighbour](BeforeOrAfter placement) {
              return (placement == BeforeOrAfter::Before ? QStringLiteral("Before page %1")
                                                         : QStringLiteral("After page %1"))
                  .arg(neighbour);
          }),
      _context(context), _target(std::move(target)), _neighbour(_target->getPage(static_cast<quint32>(neighbour)))
{
    selectedPlacement.set(BeforeOrAfter::After);
    _selectionChanged = selectedPages.changed.subscribe([this](const auto&) {
        notify({"importButtonLabel"});
        commandImport.setIsEnabled(!hasEnded() && !selectedPages.isEmpty());
    });
}

Task<> ImportPagesFormViewModel::onDispose()
{
    close();
    return completedTask();
}

void ImportPagesFormViewModel::close()
{
    selectedPages.clear();
    pages.clear();
    if (const auto source = std::exchange(_source, nullptr))
        source->dispose();
}

void ImportPagesFormViewModel::pickDocument()
{
    const auto work = [this] { return pickAndOpen(); };
    runCommand(_context, *this, commandPickDocument, QStringLiteral("Unable to open the document"), work).forget();
}

Task<> ImportPagesFormViewModel::pickAndOpen()
{
    const auto file = co_await _context.files().pickFile();
    if (file)
        co_await open(file);
}

Task<> ImportPagesFormViewModel::open(std::shared_ptr<IFile> file)
{
    close();
    setFileName({});
    const auto source = co_await _context.files().openPdf(file);
    const ScopedRelease disposal([source, this] {
        if (_source != source)
            source->dispose();
    });
    Guard::isValid(!source->isPasswordProtected(),
        QStringLiteral("“%1” is protected. To use its pages, choose “Merge with…” instead.").arg(file->name()));
    co_await toPool();
    source->initialize();
    co_await toUi();
    Guard::isValid(source->pageCount() > 0, QStringLiteral("“%1” has no pages.").arg(file->name()));
    if (hasEnded())
        co_return;
    _source = source;
    setFileName(file->name());
    const auto render = [source](quint32 page, quint32 width, quint32 height, std::stop_token token) {
        return source->renderThumbnail(page, width, height, std::move(token));
    };
    const auto thumbs = std::make_shared<ThumbCache>(render, nullptr);
    std::vector<Thumb> all;
    for (const auto& page : source->getPages()) {
        all.push_back(makeShared<PageThumbVM>(page, thumbs));
        all.back()->setPageNumber(static_cast<int>(all.size()));
    }
    pages.addRange(std::move(all));
}

void ImportPagesFormViewModel::importPages()
{
    const auto work = [this] { return copyPages(); };
    runCommand(_context, *this, commandImport, QStringLiteral("Unable to copy the pages"), work).forget();
}

// Copies the selected pages in the order of their document, not in that of the selection.
Task<> ImportPagesFormViewModel::copyPages()
{
    std::vector<quint32> numbers;
    for (const Thumb& thumb : selectedPages)
        numbers.push_back(static_cast<quint32>(thumb->pageNumber()));
    std::ranges::sort(numbers);
    const auto progress = _context.notifications().showProgress(QStringLiteral("Copying pages"));
    const quint32 neighbour = _neighbour->pageNumber();
    const bool isAfter = selectedPlacement.value() == BeforeOrAfter::After;
    co_await _target->importPages(isAfter ? neighbour + 1 : neighbour, numbers, _source);
    submit();
}
