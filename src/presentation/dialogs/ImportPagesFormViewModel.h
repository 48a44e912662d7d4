#pragma once

#include <context/documents/ContextDoc.h>
#include <presentation/dialogs/DialogViewModelBase.h>
#include <presentation/pages/PageThumbVM.h>
#include <presentation/Selection.h>

// Copies pages of another PDF document into the open one, before or after a given page.
class ImportPagesFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(ImportPagesModal, ImportPagesForm)
    using Thumb = std::shared_ptr<IThumbVM>;

    Q_PROPERTY(QString formTitle READ formTitle CONSTANT)
    Q_PROPERTY(QString importButtonLabel READ importButtonLabel NOTIFY importButtonLabelChanged)
    PROPERTY(QString, fileName, setFileName) // name of the document that the user has picked, or empty
    LIST(Thumb, pages)
    LIST(Thumb, selectedPages)
    SELECTION(BeforeOrAfter, selectedPlacement)
    COMMAND(commandPickDocument, [this] { pickDocument(); })
    COMMAND(commandImport, [this] { importPages(); }, false) // enabled while pages are selected

public:
    ImportPagesFormViewModel(IAppContext& context, std::shared_ptr<ContextDoc> target, int neighbour);

    static QString formTitle() { return QStringLiteral("Copy pages from a PDF Document"); }
    QString importButtonLabel() const
    {
        return selectedPages.count() == 1 ? QStringLiteral("Copy 1 Page")
                                          : QStringLiteral("Copy %1 Pages").arg(selectedPages.count());
    }

    Q_SIGNAL void importButtonLabelChanged();

private:
    Task<> onDispose() override;

    void pickDocument();
    Task<> pickAndOpen();
    Task<> open(std::shared_ptr<IFile> file);
    void close();
    void importPages();
    Task<> copyPages();

    IAppContext& _context;
    const std::shared_ptr<ContextDoc> _target;
    const std::shared_ptr<IPdfPage> _neighbour; // page of the target next to which the pages are inserted
    std::shared_ptr<IPdfDocument> _source;
    Subscription _selectionChanged;
};
