#pragma once

#include <presentation/dialogs/DialogViewModelBase.h>
#include <presentation/Selection.h>
#include <services/IPrintManager.h>

// Asks how a document is to be printed, and shows each of its pages as it will come out of the printer.
class PrintViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Unknown, Print)
    Q_PROPERTY(QString documentName READ documentName CONSTANT)
    Q_PROPERTY(int pageCount READ pageCount CONSTANT)
    SELECTION(QString, printer)
    PROPERTY(int, copies, setCopies, 1)
    PROPERTY(bool, hasAllPages, setHasAllPages, true) // or only those between two, which may stand in either order
    PROPERTY(int, fromPage, setFromPage, 1)
    PROPERTY(int, toPage, setToPage, 1)
    SELECTION(PrinterPaper, paper)
    PROPERTY(bool, isPaperKnown, setIsPaperKnown) // the sizes are the printer's, which may be silent for long
    PROPERTY(bool, isLandscape, setIsLandscape)
    PROPERTY(bool, hasAnnotations, setHasAnnotations, true)
    PROPERTY(bool, isAutoRotated, setIsAutoRotated, true)
    PROPERTY(bool, hasMargins, setHasMargins, true)
    PROPERTY(bool, isFitted, setIsFitted, true)
    SELECTION(int, dotsPerInch)
    // Where somebody is on the sheet: a message that comes in front of it has it drawn anew.
    OBSERVABLE(int, previewIndex) // among the pages that will be printed
    OBSERVABLE(bool, hasMore) // also what few change

    Q_PROPERTY(PrintChoices choices READ choices NOTIFY choicesChanged) // all of these, for the preview
    Q_PROPERTY(int firstPage READ firstPage NOTIFY choicesChanged) // that will be printed
    Q_PROPERTY(int printedCount READ printedCount NOTIFY choicesChanged)
    COMMAND(commandPrint, [this] { print().forget(); }, false) // enabled once the paper is known

public:
    explicit PrintViewModel(std::shared_ptr<IPrintTask> task);

    QString documentName() const { return _task->job().title; }
    int pageCount() const { return static_cast<int>(_task->job().pageCount); }
    PrintChoices choices() const;
    int firstPage() const { return static_cast<int>(choices().firstPage); }
    int printedCount() const { return static_cast<int>(choices().lastPage) - firstPage() + 1; }
    // A page as it will come out of the printer; nothing as long as no paper is known.
    Q_INVOKABLE CreateImageHandler preview(int pageNumber, const PrintChoices& choices) const;

    Q_SIGNAL void choicesChanged();

private:
    Task<> onInitialize() override;

    Task<> followPrinter();
    Task<> print();

    const std::shared_ptr<IPrintTask> _task;
    std::vector<Subscription> _subscriptions;
    int _printerChoice = 0;
};
