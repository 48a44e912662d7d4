#pragma once

#include <context/files/IFiles.h>
#include <presentation/dialogs/DialogViewModelBase.h>

// Builds a document and shows the progress. The dialog ends when the work has ended.
class DocBuilderProgressFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(DocBuilderProgressModal, DocBuilderProgressForm)
    Q_PROPERTY(QString documentTitle READ documentTitle CONSTANT)
    Q_PROPERTY(int pageCount READ pageCount CONSTANT)
    PROPERTY(double, percentComplete, setPercentComplete)
    Q_PROPERTY(int currentPage READ currentPage NOTIFY percentCompleteChanged)
    COMMAND(commandBuild, [this] { build().forget(); }) // executed by the view when it is shown

public:
    DocBuilderProgressFormViewModel(
        IAppContext& context, QString documentTitle, std::shared_ptr<IFile> target, BuildDocumentsData buildData);

    const QString& documentTitle() const { return _documentTitle; }
    int pageCount() const { return static_cast<int>(_buildData.pageCount()); }
    int currentPage() const { return static_cast<int>(pageCount() * percentComplete() / 100); }

private:
    Task<> build();
    // Requests cancellation. The dialog ends later, when the work has stopped or is finished.
    void cancel() override;

    IAppContext& _context;
    const QString _documentTitle;
    const std::shared_ptr<IFile> _target;
    const BuildDocumentsData _buildData;
    std::stop_source _stopping;
};
