#include <presentation/dialogs/PrintViewModel.h>

namespace {

std::vector<QString> printersOf(const IPrintTask& task)
{
    const QStringList names = task.printers();
    std::vector<QString> printers(names.begin(), names.end());
    printers.emplace_back(); // the empty name stands for a PDF file
    return printers;
}

QString qualityOf(int dotsPerInch)
{
    return dotsPerInch < 300 ? QStringLiteral("Draft")
        : dotsPerInch > 300  ? QStringLiteral("High")
                             : QStringLiteral("Normal");
}

} // namespace

PrintViewModel::PrintViewModel(std::shared_ptr<IPrintTask> task)
    : printer(printersOf(*task),
          [](const QString& name) { return name.isEmpty() ? QStringLiteral("PDF file (pages as pictures)") : name; }),
      paper({PrinterPaper()}, [](const PrinterPaper& size) { return size.name; }),
      // Pages are printed as images. More than 600 dpi would take time and memory without a visible difference.
      dotsPerInch({150, 300, 600}, qualityOf), _task(std::move(task))
{
    printer.set(_task->defaultPrinter());
    dotsPerInch.set(300);
    setToPage(pageCount());
}

Task<> PrintViewModel::onInitialize()
{
    const auto onChanged = [this](const QString& name) {
        if (name != u"choices" && name != u"copies")
            notify({"choices"});
    };
    _subscriptions.push_back(propertyChanged.subscribe(onChanged));
    _subscriptions.push_back(paper.propertyChanged.subscribe(onChanged));
    _subscriptions.push_back(printer.propertyChanged.subscribe([this](const QString& name) {
        if (name == u"index")
            loadPaperSizes().forget();
    }));
    loadPaperSizes().forget();
    return completedTask();
}

PrintChoices PrintViewModel::choices() const
{
    const auto [first, last] = hasAllPages() ? std::pair(1, pageCount()) : std::minmax({fromPage(), toPage()});
    return {.printer = printer.value(),
        .copies = copies(),
        .paper = paper.value(),
        .isLandscape = isLandscape(),
        .dotsPerInch = dotsPerInch.value(),
        .hasAnnotations = hasAnnotations(),
        .isAutoRotated = isAutoRotated(),
        .firstPage = static_cast<quint32>(first),
        .lastPage = static_cast<quint32>(last),
        .hasMargins = hasMargins(),
        .isFitted = isFitted()};
}

CreateImageHandler PrintViewModel::preview(int pageNumber, const PrintChoices& choices) const
{
    const bool hasPaper = paper.value().size.isValid();
    return hasPaper ? _task->preview(static_cast<quint32>(pageNumber), choices) : nullptr;
}

// Loads the paper sizes of the selected printer. Until they are known, the user can neither print nor choose a paper,
// because that choice would be lost. Ignores them if the user has selected another printer or closed the dialog
// meanwhile.
Task<> PrintViewModel::loadPaperSizes()
{
    const std::weak_ptr weakSelf(sharedFrom(this));
    const int choice = ++_printerChoice;
    setHasPaperSizes(false);
    commandPrint.setIsEnabled(false);
    const auto papers = co_await _task->papersOf(printer.value());
    const auto self = weakSelf.lock();
    if (!self || choice != _printerChoice || hasEnded())
        co_return;
    paper.setOptions(papers.sizes);
    paper.setIndex(papers.defaultIndex);
    setHasPaperSizes(true);
    commandPrint.setIsEnabled(true);
}

Task<> PrintViewModel::print()
{
    const auto self = sharedFrom(this);
    commandPrint.setIsEnabled(false);
    if (co_await _task->print(choices()))
        submit();
    commandPrint.setIsEnabled(!hasEnded());
}
