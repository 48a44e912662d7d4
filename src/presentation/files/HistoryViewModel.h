#pragma once

#include <framework/CollectionBindingAsync.h>
#include <framework/MenuItem.h>
#include <presentation/files/FileViewModel.h>

// The recent files, as a part of the explorer. The newest one comes first.
class HistoryViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(History, RecentFiles)
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(SingleSelectBase* parts READ partsInQml CONSTANT)
    Q_PROPERTY(MenuItem* option READ option CONSTANT)
    COMMAND(commandClear, [this] { clear().forget(); }, false)

public:
    explicit HistoryViewModel(Presentation& presentation);

    QString name() const { return QStringLiteral("Recent Files"); }
    const std::shared_ptr<DependentCollectionSingleSelect<HistoryViewModel, FileViewModel>> parts =
        createCollectionSingleSelect<FileViewModel>(this);
    MenuItem* option() const { return _option.get(); }

private:
    using File = std::shared_ptr<FileViewModel>;

    Task<> onInitialize() override;
    Task<> onDispose() override;
    Task<> clear();
    SingleSelectBase* partsInQml() const { return parts.get(); }

    Presentation& _presentation;
    const std::shared_ptr<MenuItem> _option = makeShared<MenuItem>();
    std::optional<CollectionBindingAsync<std::shared_ptr<UserPdfFile>, File>> _binding;
    Subscription _partsChanged;
};
