#pragma once

#include <context/analytics/IAnalytics.h>
#include <framework/Texts.h>
#include <presentation/files/DirectoryItemViewModelBase.h>
#include <services/CreateImageHandler.h>
#include <services/LoadingState.h>

// A file that can be opened and pinned to the start menu. Its size and dates are read when it is selected.
class FileViewModel : public DirectoryItemViewModelBase {
    Q_OBJECT
    VIEW_MODEL(File, FileDetails)
    Q_PROPERTY(QString fileType READ fileType CONSTANT)
    Q_PROPERTY(bool isImage READ isImage CONSTANT)
    Q_PROPERTY(CreateImageHandler createThumbnailHandler READ createThumbnailHandler CONSTANT)
    PROPERTY(quint64, size, setSize) // bytes
    PROPERTY(QDateTime, dateCreated, setDateCreated)
    PROPERTY(QDateTime, dateModified, setDateModified)
    Q_PROPERTY(QString sizeText READ sizeText NOTIFY sizeChanged)
    Q_PROPERTY(QString createdText READ createdText NOTIFY dateCreatedChanged)
    Q_PROPERTY(QString modifiedText READ modifiedText NOTIFY dateModifiedChanged)
    PROPERTY(LoadingStates::LoadingState, pinningState, setPinningState)
    COMMAND(commandOpen, [this] { open().forget(); })
    COMMAND(commandPin, [this] { changePin(true).forget(); }, false)
    COMMAND(commandUnpin, [this] { changePin(false).forget(); }, false)
    COMMAND(commandRemove, [this] { remove().forget(); }) // removes the file from the recent files

public:
    FileViewModel(Presentation& presentation, std::shared_ptr<UserFile> file, bool isRemoveEnabled = false);

    std::shared_ptr<UserFile> file() const { return std::static_pointer_cast<UserFile>(data()); }
    QString fileType() const { return file()->fileType; }
    QString createdText() const { return readableDate(dateCreated()); }
    QString modifiedText() const { return readableDate(dateModified()); }
    QString sizeText() const { return readableFileSize(size()); }
    bool isImage() const { return !pdfFile(); }
    CreateImageHandler createThumbnailHandler() const;
    // Returns the part of the file's folder that distinguishes it from recent files with the same name.
    Q_INVOKABLE QString distinguishingFolder() const;

    Task<> updateDetails();
    Task<> updatePinCommands();

private:
    Task<> onActivate() override { return isSelected() ? updateDetails() : completedTask(); }
    void onIsSelectedChanged(bool isSelected) override;

    std::shared_ptr<UserPdfFile> pdfFile() const { return std::dynamic_pointer_cast<UserPdfFile>(data()); }
    static Task<QByteArray> createThumbnail(
        IFiles& files, std::shared_ptr<UserFile> file, Dimensions size, std::stop_token token);
    void showPinned(bool isPinned);
    Task<> open();
    Task<> changePin(bool isPinned);
    Task<> remove();

    const bool _isRemoveEnabled;
    const bool _isRecentFile; // false for a file in a pinned folder
};

// Call this after the user has opened a file. Counts it for analytics, or shows the document if it was open already.
void onFileOpened(Presentation& presentation, ContextResponseType status, FileOpenMethod method);
