#include <presentation/pages/InsertPageOptionsViewModel.h>

#include <document/DocumentExtensions.h>
#include <presentation/RunCommand.h>

InsertPageOptionsViewModel::InsertPageOptionsViewModel(IAppContext& context, IInsertPageOptionsVMDelegate& delegate)
    : NewPagesForm(context, delegate.getPaperSizes(), delegate.getColorOptions()), _delegate(delegate)
{
}

void InsertPageOptionsViewModel::onCurrentPageChanged(int before, int now)
{
    if (insertPagePosition() == before)
        setInsertPagePosition(now);
}

void InsertPageOptionsViewModel::reset()
{
    const int current = _delegate.getCurrentPage();
    const auto page = _delegate.getPage(current);
    resetTo(page ? displayedSize(*page) : PaperSize());
    setBackground(_delegate.lastBackground());
    setPageCount(std::max(_delegate.getPageCount(), 1));
    if (page)
        setInsertPagePosition(current);
}

void InsertPageOptionsViewModel::insert()
{
    const auto work = [this]() -> Task<> {
        const int neighbour = std::min(insertPagePosition(), _delegate.getPageCount());
        _delegate.lastBackground() = background();
        const PagesAddArgs pages = createPagesArgs(neighbour);
        co_await _delegate.getDataEditor()->createPages(pages);
        if (!isDisposed()) // otherwise, another document is shown now
            _delegate.showNewPage(static_cast<int>(pages.startPage));
    };
    runCommand(_context, *this, commandInsert, QStringLiteral("Unable to insert pages"), work).forget();
}
