#include <presentation/pages/DeletePageOptionsViewModel.h>

#include <context/INotification.h>
#include <presentation/pages/PageNumbers.h>
#include <presentation/RunCommand.h>

void DeletePageOptionsViewModel::onCurrentPageChanged(int before, int now)
{
    if (deleteFromPage() != before || deleteToPage() != before)
        return;
    setDeleteFromPage(now);
    setDeleteToPage(now);
}

void DeletePageOptionsViewModel::reset()
{
    setPageCount(std::max(_delegate.getPageCount(), 1));
    setDeleteFromPage(_delegate.getCurrentPage());
    setDeleteToPage(_delegate.getCurrentPage());
}

void DeletePageOptionsViewModel::deletePages()
{
    const auto work = [this] { return askAndDelete(); };
    runCommand(_context, *this, commandDelete, QStringLiteral("Unable to delete pages"), work).forget();
}

Task<> DeletePageOptionsViewModel::askAndDelete()
{
    const int pageCount = _delegate.getPageCount();
    const auto pages = pageNumbersBetween(deleteFromPage(), deleteToPage(), pageCount);
    if (pages.empty())
        co_return;
    if (std::ssize(pages) == pageCount) {
        co_await _context.notifications().alert(QStringLiteral("Delete"),
            QStringLiteral("Cannot continue, the document must have at least 1 page remaining."),
            SeverityLevel::Warning);
        co_return;
    }
    if (!co_await _delegate.notificationsConfirm(deletionTitle(pages), deletionQuestion(_delegate.name())))
        co_return;
    const auto progress = _context.notifications().showProgress(QStringLiteral("Deleting pages"));
    co_await _delegate.deletePages(pages);
    reset(); // the numbers refer to other pages now
}
