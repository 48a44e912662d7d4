#pragma once

#include <context/files/IFiles.h>
#include <presentation/Presentation.h>

// A file or folder in one of the explorer's lists.
class DirectoryItemViewModelBase : public ViewModelPartBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(DirectoryItem)
    QML_UNCREATABLE("Belongs to a list of files.")
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QString folder READ folder CONSTANT)

public:
    // Creates a DirectoryViewModel or a FileViewModel, depending on the item.
    static std::shared_ptr<DirectoryItemViewModelBase> create(
        Presentation& presentation, std::shared_ptr<UserItemBase> item);

    const std::shared_ptr<UserItemBase>& data() const { return _data; }
    QString name() const { return _data->name; }
    QString folder() const { return extractFolderName(_data->path); }

    static QString extractFolderName(const QString& path); // empty if the path contains no folder

protected:
    DirectoryItemViewModelBase(Presentation& presentation, std::shared_ptr<UserItemBase> data)
        : _presentation(presentation), _data(std::move(data))
    {
    }

    IFiles& files() const { return _presentation.context.files(); }

    Presentation& _presentation;

private:
    const std::shared_ptr<UserItemBase> _data;
};
