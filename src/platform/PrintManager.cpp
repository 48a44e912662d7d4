#include <framework/Logger.h>
#include <framework/ReplaceFile.h>
#include <framework/SafeName.h>
#include <framework/ScopedRelease.h>
#include <platform/DialogService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileService.h>
#include <platform/PrintManager.h>
#include <platform/PrintSheet.h>

#include <QBuffer>
#include <QLibrary>
#include <qpa/qplatformprintplugin.h>
#include <QPainter>
#include <QPdfWriter>
#include <QPointer>
#include <QPrinter>
#include <QPrinterInfo>
#include <QWindow>

namespace {

std::atomic<int> runningPrints = 0;
QString chosenPrinter; // used instead of the system's default printer until the program ends

// Print job that calls `completed` once, when the last reference to it is released.
struct RunningJob {
    explicit RunningJob(PrintJob newJob) : job(std::move(newJob)), completion(job.completed) { }
    const PrintJob job;
    const ScopedRelease completion;
};

// Settings that the user has chosen for a print job.
struct PrintOrder {
    PrintSettings settings;
    quint32 firstPage = 1;
    quint32 lastPage = 1;
    int dotsPerInch = 300;
    int copies = 1;
    QString printerName;
    QString fileName; // if not empty, prints to this file instead of a printer
};

void printPages(QPagedPaintDevice& device, const PrintJob& job, const PrintOrder& order)
{
    // Sets only the paper size and the orientation, because a printer rejects a layout with smaller margins than its
    // own.
    const auto& layout = order.settings.layout;
    device.setPageSize(layout.pageSize());
    device.setPageOrientation(layout.orientation());
    auto whole = device.pageLayout();
    whole.setMode(QPageLayout::FullPageMode);
    device.setPageLayout(whole);
    QPainter painter;
    if (!painter.begin(&device))
        throw StorageError(QStringLiteral("The printer is not responding."));
    const auto sheet = layout.fullRectPixels(order.dotsPerInch).size();
    for (auto page = order.firstPage; page <= order.lastPage; ++page) {
        if (page > order.firstPage && !device.newPage())
            throw StorageError(QStringLiteral("The printer has stopped."));
        paintSheet(painter, sheet, job, page, order.settings);
    }
}

void printToFile(const PrintJob& job, const PrintOrder& order)
{
    replaceFile(order.fileName, [&](QIODevice& file) {
        QPdfWriter writer(&file);
        writer.setResolution(order.dotsPerInch);
        writer.setTitle(job.title);
        printPages(writer, job, order);
    });
}

// Throws if CUPS has rejected the job, which Qt does not report. libcups stores the last error per thread.
void throwIfRejected()
{
    constexpr int firstError = 0x400;
    QLibrary cups(QStringLiteral("cups"), 2);
    const auto lastError = reinterpret_cast<int (*)()>(cups.resolve("cupsLastError"));
    const auto lastErrorText = reinterpret_cast<const char* (*)()>(cups.resolve("cupsLastErrorString"));
    if (lastError && lastErrorText && lastError() >= firstError)
        throw StorageError(
            QStringLiteral("The printer did not accept the document: %1").arg(QString::fromUtf8(lastErrorText())));
}

void printOnPaper(const PrintJob& job, const PrintOrder& order)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setPrinterName(order.printerName);
    if (printer.printerName() != order.printerName) // Qt keeps the default printer if it does not find this one
        throw StorageError(QStringLiteral("The printer “%1” was not found.").arg(order.printerName));
    printer.setResolution(order.dotsPerInch);
    printer.setCopyCount(order.copies);
    printer.setDocName(job.title);
    printPages(printer, job, order);
    throwIfRejected();
}

Task<> print(std::shared_ptr<RunningJob> running, PrintOrder order, std::shared_ptr<IDialogService> dialogs,
    ScopedRelease progress)
{
    ++runningPrints;
    ScopedRelease printing([] { --runningPrints; });
    co_await toPool();
    QString failure;
    try {
        order.fileName.isEmpty() ? printOnPaper(running->job, order) : printToFile(running->job, order);
    } catch (...) {
        Logger::write(std::current_exception(), true);
        failure = textForUser(std::current_exception());
    }
    printing.release();
    running.reset(); // ends the job before the user closes the error message
    co_await toUi();
    progress.release();
    if (!failure.isEmpty())
        co_await dialogs->send(QStringLiteral("Unable to print"), failure);
}

// Asks the user for the PDF file to print to. Returns an empty string if the user cancels.
Task<QString> chooseFile(QString documentName)
{
    const QPointer window(windowForDialog()); // stored now, because the user may switch to another program meanwhile
    const auto folder = co_await folderForDialog();
    const auto dialog = makeFileDialog(folder, window);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setNameFilter(QStringLiteral("*.pdf"));
    // The suffix prevents the printed pages from replacing the document itself.
    dialog->selectFile(withoutPdfExtension(safeFileName(documentName)) + QStringLiteral(", printed.pdf"));
    const auto chosen = co_await showFileDialog(dialog);
    if (chosen.isEmpty())
        co_return QString();
    // The dialog has only asked whether to replace the file with the typed name. If this function adds the extension,
    // it must not replace the file with the resulting name.
    const auto& typed = chosen.first();
    const bool hasExtension = typed.endsWith(QStringLiteral(".pdf"), Qt::CaseInsensitive);
    const auto wanted = hasExtension ? typed : typed + QStringLiteral(".pdf");
    auto name = wanted;
    for (int number = 2; !hasExtension && QFileInfo::exists(name); ++number)
        name = numbered(wanted, number);
    co_return name;
}

Task<PrinterPapers> readPapers(QString printerName)
{
    co_await toPool();
    const auto printer = QPrinterInfo::printerInfo(printerName);
    auto sizes = printer.supportedPageSizes();
    if (sizes.isEmpty())
        for (const auto id : {QPageSize::A4, QPageSize::A3, QPageSize::A2, QPageSize::A1, QPageSize::A0, QPageSize::A5,
                 QPageSize::Letter, QPageSize::Legal})
            sizes.append(QPageSize(id));
    PrinterPapers papers;
    for (const auto& size : sizes)
        papers.sizes.push_back({size.name(), QVariant::fromValue(size)});
    const auto defaultSize = printerName.isEmpty() ? QPageSize(QPageSize::A4) : printer.defaultPageSize();
    papers.defaultIndex = qMax(0, int(sizes.indexOf(defaultSize)));
    co_return papers;
}

PrintSettings settingsOf(const PrintChoices& choices)
{
    const QPageLayout layout(choices.paper.size.value<QPageSize>(),
        choices.isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF(18, 18, 18, 18));
    return {layout, choices.hasAnnotations, choices.isAutoRotated, choices.hasMargins, choices.isFitted};
}

// Takes a weak pointer, because the caller may keep the preview function for a long time, and the print job only ends
// when its last shared pointer is destroyed.
Task<QByteArray> drawPreview(
    std::weak_ptr<RunningJob> waiting, quint32 pageNumber, PrintSettings settings, Dimensions room)
{
    const auto running = waiting.lock();
    if (!running)
        co_return QByteArray();
    co_await toPool();
    const auto size = settings.layout.fullRect(QPageLayout::Point).size();
    QImage sheet(size.scaled({room.width(), room.height()}, Qt::KeepAspectRatio).toSize(), QImage::Format_RGB32);
    sheet.fill(Qt::white);
    {
        QPainter painter(&sheet);
        paintSheet(painter, sheet.size(), running->job, pageNumber, settings);
    }
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    sheet.save(&file, "png", 100); // 100 means no compression, which is fastest
    co_return file.data();
}

class PrintTask : public IPrintTask, public std::enable_shared_from_this<PrintTask> {
public:
    PrintTask(std::shared_ptr<RunningJob> running, PrintManager::IsOpen isOpen, std::shared_ptr<IDialogService> dialogs,
        PrintManager::ShowProgress showProgress, QStringList printers, QString defaultPrinter)
        : _running(std::move(running)), _isOpen(std::move(isOpen)), _dialogs(std::move(dialogs)),
          _showProgress(std::move(showProgress)), _printers(std::move(printers)),
          _defaultPrinter(std::move(defaultPrinter))
    {
    }

    const PrintJob& job() const override { return _running->job; }
    QStringList printers() const override { return _printers; }
    QString defaultPrinter() const override { return _defaultPrinter; }
    Task<PrinterPapers> papersOf(QString printer) const override { return readPapers(std::move(printer)); }
    CreateImageHandler preview(quint32 pageNumber, const PrintChoices& choices) const override
    {
        return [waiting = std::weak_ptr(_running), pageNumber, settings = settingsOf(choices)](
                   Dimensions room, std::stop_token) { return drawPreview(waiting, pageNumber, settings, room); };
    }

    Task<bool> print(PrintChoices choices) override
    {
        const auto self = shared_from_this();
        PrintOrder order{settingsOf(choices), choices.firstPage, choices.lastPage, choices.dotsPerInch, choices.copies,
            choices.printer, {}};
        if (order.printerName.isEmpty()) {
            order.fileName = co_await chooseFile(job().name);
            if (order.fileName.isEmpty())
                co_return false;
            if (_isOpen(order.fileName)) {
                co_await _dialogs->send(QStringLiteral("This file is open"),
                    QStringLiteral("“%1” is open in Quillmark. Close it first, or choose another name.")
                        .arg(order.fileName));
                co_return false;
            }
        }
        if (!order.printerName.isEmpty() && order.printerName != _defaultPrinter)
            chosenPrinter = order.printerName;
        ::print(_running, std::move(order), _dialogs, _showProgress()).forget();
        co_return true;
    }

private:
    const std::shared_ptr<RunningJob> _running;
    const PrintManager::IsOpen _isOpen;
    const std::shared_ptr<IDialogService> _dialogs;
    const PrintManager::ShowProgress _showProgress;
    const QStringList _printers;
    const QString _defaultPrinter;
};

} // namespace

bool PrintManager::isPrinting()
{
    return runningPrints > 0;
}

Task<> PrintManager::print(PrintJob job)
{
    auto running = std::make_shared<RunningJob>(std::move(job));
    co_await toUi();
    // Loads Qt's print plugin on the UI thread. If the pool loaded it, the queries below could make the plugin open a
    // password dialog there, but dialogs only work on the UI thread.
    QPlatformPrinterSupportPlugin::get();
    co_await toPool(); // the print server may take long to respond
    const auto printers = QPrinterInfo::availablePrinterNames();
    auto defaultPrinter = printers.isEmpty() ? QString() : QPrinterInfo::defaultPrinterName();
    if (defaultPrinter.isEmpty())
        defaultPrinter = printers.value(0);
    co_await toUi();
    if (printers.contains(chosenPrinter))
        defaultPrinter = chosenPrinter;
    co_await ask(
        std::make_shared<PrintTask>(std::move(running), _isOpen, _dialogs, _showProgress, printers, defaultPrinter));
}
