#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>

// Asks which pages of a file go into the new document, and in which order.
class DocBuilderFilterFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(DocBuilderFilterModal, DocBuilderFilterForm)
    PROPERTY(QString, documentTitle, setDocumentTitle)
    PROPERTY(int, pageCount, setPageCount)
    PROPERTY(QString, filterString, setFilterString) // such as "1-3,7,5"
    COMMAND(commandDone, [this] { submit(); })

public:
    DocBuilderFilterFormViewModel(QString documentTitle, int pageCount, QString filterString)
        : _documentTitle(std::move(documentTitle)), _pageCount(pageCount), _filterString(std::move(filterString))
    {
    }
};
