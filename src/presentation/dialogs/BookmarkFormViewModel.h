#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

// Asks for the name of a bookmark and the page that it leads to.
class BookmarkFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(BookmarkModal, BookmarkForm)
    Q_PROPERTY(QString title READ title CONSTANT)
    Q_PROPERTY(QString submitLabel READ submitLabel CONSTANT)
    Q_PROPERTY(QString deleteLabel READ deleteLabel CONSTANT)
    Q_PROPERTY(bool canDelete READ canDelete CONSTANT)
    Q_PROPERTY(int maxPage READ maxPage CONSTANT)
    Q_PROPERTY(QString bookmarkTitle READ bookmarkTitle WRITE setBookmarkTitle NOTIFY bookmarkTitleChanged)
    Q_PROPERTY(
        int bookmarkPageNumber READ bookmarkPageNumber WRITE setBookmarkPageNumber NOTIFY bookmarkPageNumberChanged)
    COMMAND(commandSubmit, [this] { submit(); }, false) // enabled while there is a name
    COMMAND(commandDelete, [this] { deleteBookmark(); })
    COMMAND(commandSetCurrentPage, [this] { setBookmarkPageNumber(_options.currentPage); })

public:
    struct Options {
        QString title = QStringLiteral("New Bookmark");
        QString submitLabel = QStringLiteral("Submit");
        QString deleteLabel = QStringLiteral("Delete");
        bool canDelete = false;
        int maxPage = 1;
        int currentPage = 1;
    };

    BookmarkFormViewModel() : BookmarkFormViewModel(Options()) { }
    explicit BookmarkFormViewModel(Options options);

    const QString& title() const { return _options.title; }
    const QString& submitLabel() const { return _options.submitLabel; }
    const QString& deleteLabel() const { return _options.deleteLabel; }
    bool canDelete() const { return _options.canDelete; }
    int maxPage() const { return _options.maxPage; }

    const QString& bookmarkTitle() const { return _bookmarkTitle; }
    void setBookmarkTitle(const QString& title);
    // 0 until it is set. Numbers outside of the document are replaced by the nearest page.
    int bookmarkPageNumber() const { return _bookmarkPageNumber; }
    void setBookmarkPageNumber(int pageNumber);
    bool isDeleted() const { return _isDeleted; } // the user has chosen to delete the bookmark

    Q_SIGNAL void bookmarkTitleChanged();
    Q_SIGNAL void bookmarkPageNumberChanged();

private:
    void deleteBookmark();

    const Options _options;
    QString _bookmarkTitle;
    int _bookmarkPageNumber = 0;
    bool _isDeleted = false;
};
