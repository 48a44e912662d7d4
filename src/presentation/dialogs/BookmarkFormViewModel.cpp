#include <presentation/dialogs/BookmarkFormViewModel.h>

BookmarkFormViewModel::BookmarkFormViewModel(Options options) : _options(std::move(options))
{
    commandDelete.setIsEnabled(_options.canDelete);
}

void BookmarkFormViewModel::setBookmarkTitle(const QString& title)
{
    if (setProperty(_bookmarkTitle, title, {"bookmarkTitle"}))
        commandSubmit.setIsEnabled(!hasEnded() && !title.trimmed().isEmpty());
}

void BookmarkFormViewModel::setBookmarkPageNumber(int pageNumber)
{
    const auto [first, last] = std::minmax(1, _options.maxPage);
    setProperty(_bookmarkPageNumber, std::clamp(pageNumber, first, last), {"bookmarkPageNumber"});
}

void BookmarkFormViewModel::deleteBookmark()
{
    _isDeleted = true;
    submit();
}
