#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>
#include <presentation/Selection.h>
#include <services/IPrintManager.h>

// The print dialog, with a preview of the printed pages.
class PrintViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, Print)
    Q_PROPERTY(QString documentName READ documentName CONSTANT)
    Q_PROPERTY(int pageCount READ pageCount CONSTANT)
    SELECTION(QString, printer)
    PROPERTY(int, copies, setCopies, 1)
    PROPERTY(bool, hasAllPages, setHasAllPages, true) // if false, prints the pages between `fromPage` and `toPage`
    PROPERTY(int, fromPage, setFromPage, 1)
    PROPERTY(int, toPage, setToPage, 1)
    SELECTION(PrinterPaper, paper)
    PROPERTY(bool, hasPaperSizes, setHasPaperSizes) // false until the printer has reported them, which may take long
    PROPERTY(bool, isLandscape, setIsLandscape)
    PROPERTY(bool, hasAnnotations, setHasAnnotations, true)
    PROPERTY(bool, isAutoRotated, setIsAutoRotated, true)
    PROPERTY(bool, hasMargins, setHasMargins, true)
    PROPERTY(bool, isFitted, setIsFitted, true)
    SELECTION(int, dotsPerInch)
    // State of the view. It is kept here, because the view is created again after a message has covered the dialog.
    OBSERVABLE(int, previewIndex) // index in the range of printed pages
    OBSERVABLE(bool, showsAllOptions) // shows the less common options, too

    Q_PROPERTY(PrintChoices choices READ choices NOTIFY choicesChanged) // all choices of the user, for the preview
    Q_PROPERTY(int firstPage READ firstPage NOTIFY choicesChanged) // first printed page
    Q_PROPERTY(int printedCount READ printedCount NOTIFY choicesChanged)
    COMMAND(commandPrint, [this] { print().forget(); }, false) // enabled once the paper is known

public:
    explicit PrintViewModel(std::shared_ptr<IPrintTask> task);

    QString documentName() const { return _task->job().title; }
    int pageCount() const { return static_cast<int>(_task->job().pageCount); }
    PrintChoices choices() const;
    int firstPage() const { return static_cast<int>(choices().firstPage); }
    int printedCount() const { return static_cast<int>(choices().lastPage) - firstPage() + 1; }
    // Returns a function that renders the page as it will be printed, or null while no paper size is known.
    Q_INVOKABLE CreateImageHandler preview(int pageNumber, const PrintChoices& choices) const;

    Q_SIGNAL void choicesChanged();

private:
    Task<> onInitialize() override;

    Task<> loadPaperSizes();
    Task<> print();

    const std::shared_ptr<IPrintTask> _task;
    std::vector<Subscription> _subscriptions;
    int _printerChoice = 0;
};
