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
    setProperty(_bookmarkPageNumber, std::clamp(pageNumber, 1, std::max(1, _options.maxPage)), {"bookmarkPageNumber"});
}

void BookmarkFormViewModel::deleteBookmark()
{
    _isDeleted = true;
    submit();
}
