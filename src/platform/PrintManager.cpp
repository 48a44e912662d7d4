#include <framework/Delay.h>
#include <framework/Hold.h>
#include <framework/Logger.h>
#include <framework/ReplaceFile.h>
#include <framework/SafeName.h>
#include <framework/SharedObject.h>
#include <platform/DialogReader.h>
#include <platform/DialogService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileService.h>
#include <platform/PrintManager.h>
#include <platform/PrintSheet.h>

#include <QCheckBox>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLibrary>
#include <qpa/qplatformprintplugin.h>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QPushButton>
#include <QSpinBox>
#include <QWindow>

using namespace std::chrono_literals;

namespace {

std::atomic<int> runningPrints = 0;

// Sees whether somebody goes on writing or typing, wherever that is.
class BusyHands : public QObject {
public:
    BusyHands() { qGuiApp->installEventFilter(this); }

    Task<> pause() const
    {
        while (!_pause.hasExpired())
            co_await delay(20ms);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        const auto type = event->type();
        const auto* const point = event->isSinglePointEvent() ? static_cast<const QSinglePointEvent*>(event) : nullptr;
        // Of a finger only its first touch: a hand that rests there moves, too, and some buttons take it for a mouse.
        const bool isDrawing = type == QEvent::TouchBegin
            || (point && point->buttons() && point->deviceType() != QInputDevice::DeviceType::TouchScreen);
        const bool isTyping = type == QEvent::InputMethod // such as Chinese
            || (type == QEvent::KeyPress && !static_cast<const QKeyEvent*>(event)->isAutoRepeat());
        if (isDrawing || isTyping)
            _pause.setRemainingTime(500ms);
        return false;
    }

private:
    QDeadlineTimer _pause; // ends when nobody does any more
};

// The job, and the promise that its end is told once, whoever lets go of it last.
struct RunningJob {
    explicit RunningJob(PrintJob newJob) : job(std::move(newJob)), completion(job.completed) { }
    const PrintJob job;
    const Hold completion;
};

// What the user chose in the dialog.
struct PrintOrder {
    PrintSettings settings;
    quint32 firstPage = 1;
    quint32 lastPage = 1;
    int dotsPerInch = 300;
    int copies = 1;
    QString printerName;
    QString fileName; // instead of a printer
};

void printPages(QPagedPaintDevice& device, const PrintJob& job, const PrintOrder& order)
{
    // A printer takes no layout whose margins are smaller than its own, so these stay.
    const auto& layout = order.settings.layout;
    device.setPageSize(layout.pageSize());
    device.setPageOrientation(layout.orientation());
    auto whole = device.pageLayout();
    whole.setMode(QPageLayout::FullPageMode);
    device.setPageLayout(whole);
    QPainter painter;
    if (!painter.begin(&device))
        throw StorageError(QStringLiteral("The printer does not answer."));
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

// Qt does not tell whether the printing system has taken a job. That system's library knows, for each thread.
void throwIfRefused()
{
    constexpr int firstError = 0x400;
    QLibrary cups(QStringLiteral("cups"), 2);
    const auto lastError = reinterpret_cast<int (*)()>(cups.resolve("cupsLastError"));
    const auto lastErrorText = reinterpret_cast<const char* (*)()>(cups.resolve("cupsLastErrorString"));
    if (lastError && lastErrorText && lastError() >= firstError)
        throw StorageError(
            QStringLiteral("The printer did not take the pages: %1").arg(QString::fromUtf8(lastErrorText())));
}

void printOnPaper(const PrintJob& job, const PrintOrder& order)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setPrinterName(order.printerName);
    if (printer.printerName() != order.printerName) // Qt keeps to the default printer when it does not find this one
        throw StorageError(QStringLiteral("The printer “%1” was not found.").arg(order.printerName));
    printer.setResolution(order.dotsPerInch);
    printer.setCopyCount(order.copies);
    printer.setDocName(job.title);
    printPages(printer, job, order);
    throwIfRefused();
}

Task<> print(std::shared_ptr<RunningJob> running, PrintOrder order)
{
    ++runningPrints;
    Hold printing([] { --runningPrints; });
    co_await toPool();
    QString failure;
    try {
        order.fileName.isEmpty() ? printOnPaper(running->job, order) : printToFile(running->job, order);
    } catch (...) {
        Logger::write(std::current_exception(), true);
        failure = textForUser(std::current_exception());
    }
    printing.release();
    running.reset(); // the job has ended, also while the user still reads why
    DialogService dialogs;
    if (!failure.isEmpty())
        co_await dialogs.send(QStringLiteral("Unable to print"), failure);
}

Task<> refuse(QString fileName)
{
    DialogService dialogs;
    co_await dialogs.send(QStringLiteral("This file is open"),
        QStringLiteral("“%1” is open in Quillmark. Please choose another name, or close it first.").arg(fileName));
}

class PrintDialog : public QDialog {
public:
    PrintDialog(std::shared_ptr<RunningJob> job, PrintManager::IsOpen isOpen, const QStringList& printers,
        const QPrinterInfo& printer)
        : _running(std::move(job)), _isOpen(std::move(isOpen))
    {
        setWindowTitle(QStringLiteral("Print %1").arg(_running->job.title).trimmed());
        setAttribute(Qt::WA_DeleteOnClose);
        _preview->setMinimumSize(420, 560);
        _preview->setAlignment(Qt::AlignCenter);

        const int pageCount = int(_running->job.pageCount);
        _copies.setRange(1, 999);
        _firstPage.setRange(1, pageCount);
        _lastPage.setRange(1, pageCount);
        _lastPage.setValue(pageCount);
        connect(&_firstPage, &QSpinBox::valueChanged, &_lastPage, &QSpinBox::setMinimum);
        _previewPage->setRange(1, pageCount);
        connect(&_firstPage, &QSpinBox::valueChanged, _previewPage, &QSpinBox::setMinimum);
        connect(&_lastPage, &QSpinBox::valueChanged, _previewPage, &QSpinBox::setMaximum);

        _printer->addItems(printers);
        _printer->addItem(QStringLiteral("PDF file (pages as pictures)"));
        _printer->setCurrentText(printer.printerName());
        _form->addRow(QStringLiteral("Printer"), _printer);
        for (const auto option : _running->job.options)
            addOption(option);
        _form->addRow(QStringLiteral("Preview of page"), _previewPage);

        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        _print = buttons->addButton(QStringLiteral("Print"), QDialogButtonBox::AcceptRole);
        _form->addRow(buttons);
        auto* layout = new QHBoxLayout(this);
        layout->addLayout(_form);
        layout->addWidget(_preview, 1);

        connect(buttons, &QDialogButtonBox::accepted, this, [this] { startPrinting(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::close);
        connect(_printer, &QComboBox::currentIndexChanged, this, [this] { followPrinter(this).forget(); });
        connect(_previewPage, &QSpinBox::valueChanged, this, [this] { refresh(); });
        offerMediaSizes(printer);
        for (auto* const box : findChildren<QComboBox*>())
            _choiceReader.follow(*box);
    }

private:
    template <class Widget, class Signal> Widget* addRow(const QString& label, Widget* widget, Signal changed)
    {
        _form->addRow(label, widget);
        connect(widget, changed, this, [this] { refresh(); });
        return widget;
    }
    QCheckBox* addSwitch(const QString& label, bool isOn)
    {
        auto* box = new QCheckBox;
        box->setChecked(isOn);
        return addRow(label, box, &QCheckBox::toggled);
    }
    QComboBox* addChoice(const QString& label, const QStringList& choices)
    {
        auto* box = new QComboBox;
        box->addItems(choices);
        return addRow(label, box, &QComboBox::currentIndexChanged);
    }

    void addOption(PrintOption option)
    {
        switch (option) {
        case PrintOption::Copies:
            return _form->addRow(QStringLiteral("Copies"), &_copies);
        case PrintOption::MediaSize:
            _mediaSize = addChoice(QStringLiteral("Paper size"), {});
            return;
        case PrintOption::Orientation:
            _orientation =
                addChoice(QStringLiteral("Orientation"), {QStringLiteral("Portrait"), QStringLiteral("Landscape")});
            return;
        case PrintOption::MediaType:
            return; // the desktop's printing system offers it in the printer's own settings
        case PrintOption::PrintQuality:
            _quality = addChoice(
                QStringLiteral("Quality"), {QStringLiteral("Normal"), QStringLiteral("Draft"), QStringLiteral("High")});
            return;
        case PrintOption::Annotations:
            _annotations = addSwitch(QStringLiteral("Annotations"), true);
            return;
        case PrintOption::AutoRotate:
            _autoRotate = addSwitch(QStringLiteral("Rotate pages to fit"), true);
            return;
        case PrintOption::PageRange:
            _form->addRow(QStringLiteral("From page"), &_firstPage);
            return _form->addRow(QStringLiteral("To page"), &_lastPage);
        case PrintOption::Border:
            _border = addSwitch(QStringLiteral("Margins"), true);
            return;
        case PrintOption::ScaleType:
            _scaleType =
                addChoice(QStringLiteral("Scale"), {QStringLiteral("Fit to paper"), QStringLiteral("Actual size")});
            return;
        }
    }

    bool isToFile() const { return _printer->currentIndex() == _printer->count() - 1; }

    // The print server may be silent for long. Of several printers that were chosen meanwhile, only the latest counts.
    static Task<> followPrinter(QPointer<PrintDialog> dialog)
    {
        const auto name = dialog->isToFile() ? QString() : dialog->_printer->currentText();
        const int choice = ++dialog->_printerChoice;
        dialog->setReady(false);
        co_await toPool();
        const auto printer = QPrinterInfo::printerInfo(name);
        co_await toUi();
        if (!dialog || dialog->_printerChoice != choice)
            co_return;
        dialog->offerMediaSizes(printer);
        dialog->setReady(true);
    }

    // The paper sizes are the printer's: one that is chosen before it is known would be lost.
    void setReady(bool isReady)
    {
        _print->setEnabled(isReady);
        if (_mediaSize)
            _mediaSize->setEnabled(isReady);
    }

    void offerMediaSizes(const QPrinterInfo& printer)
    {
        if (_mediaSize) {
            auto sizes = printer.supportedPageSizes();
            if (sizes.isEmpty())
                for (const auto id : {QPageSize::A4, QPageSize::A3, QPageSize::A2, QPageSize::A1, QPageSize::A0,
                         QPageSize::A5, QPageSize::Letter, QPageSize::Legal})
                    sizes.append(QPageSize(id));
            const QSignalBlocker quiet(_mediaSize);
            _mediaSize->clear();
            for (const auto& size : sizes)
                _mediaSize->addItem(size.name(), QVariant::fromValue(size));
            const auto usual = isToFile() ? QPageSize(QPageSize::A4) : printer.defaultPageSize();
            _mediaSize->setCurrentIndex(qMax(0, int(sizes.indexOf(usual))));
        }
        refresh();
    }

    PrintSettings settings() const
    {
        const auto size = _mediaSize ? _mediaSize->currentData().value<QPageSize>() : QPageSize(QPageSize::A4);
        const bool isLandscape = _orientation && _orientation->currentIndex() == 1;
        const QPageLayout layout(
            size, isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF(18, 18, 18, 18));
        return {layout, !_annotations || _annotations->isChecked(), !_autoRotate || _autoRotate->isChecked(),
            !_border || _border->isChecked(), !_scaleType || _scaleType->currentIndex() == 0};
    }

    void refresh() { showPreview(this, ++_previewNumber).forget(); }

    // Of several that are being drawn, only the latest is shown.
    static Task<> showPreview(QPointer<PrintDialog> dialog, int number)
    {
        const auto settings = dialog->settings();
        const auto running = dialog->_running;
        const auto page = quint32(dialog->_previewPage->value());
        const auto pixelRatio = dialog->devicePixelRatioF();
        const QSizeF room = dialog->_preview->size().expandedTo({420, 560}) * pixelRatio;
        const auto size = settings.layout.fullRect(QPageLayout::Point).size().scaled(room, Qt::KeepAspectRatio);
        QImage sheet(size.toSize(), QImage::Format_RGB32);
        co_await toPool();
        sheet.fill(Qt::white);
        {
            QPainter painter(&sheet);
            paintSheet(painter, sheet.size(), running->job, page, settings);
        }
        sheet.setDevicePixelRatio(pixelRatio);
        co_await toUi();
        if (dialog && dialog->_previewNumber == number)
            dialog->_preview->setPixmap(QPixmap::fromImage(sheet));
    }

    void startPrinting()
    {
        // A page is a picture: more dots than these cost time and memory, and nobody sees them.
        constexpr int dotsPerInch[] = {300, 150, 600};
        PrintOrder order{settings(), quint32(_firstPage.value()), quint32(_lastPage.value()),
            dotsPerInch[_quality ? _quality->currentIndex() : 0], _copies.value(), _printer->currentText(), {}};
        isToFile() ? askForFile(this, order).forget() : place(order);
    }

    static Task<> askForFile(QPointer<PrintDialog> dialog, PrintOrder order)
    {
        const auto folder = co_await folderForDialog();
        if (dialog && !(dialog->_chooser && dialog->_chooser->isVisible())) // asked for twice meanwhile
            dialog->chooseFile(order, folder);
    }

    void chooseFile(PrintOrder order, const QString& folder)
    {
        _chooser = makeFileDialog(folder, windowHandle());
        _chooser->setAcceptMode(QFileDialog::AcceptSave);
        _chooser->setNameFilter(QStringLiteral("*.pdf"));
        // Pictures of the pages must not take the place of the document itself.
        _chooser->selectFile(withoutPdf(safeFileName(_running->job.title)) + QStringLiteral(", printed.pdf"));
        connect(_chooser.get(), &QFileDialog::fileSelected, this, [this, order](const QString& typed) mutable {
            // The dialog asked about replacing the name as it was typed, not the one with an ending.
            const bool hasEnding = typed.endsWith(QStringLiteral(".pdf"), Qt::CaseInsensitive);
            const auto wanted = hasEnding ? typed : typed + QStringLiteral(".pdf");
            auto name = wanted;
            for (int number = 2; !hasEnding && QFileInfo::exists(name); ++number)
                name = numbered(wanted, number);
            if (_isOpen(name))
                return refuse(name).forget();
            order.fileName = name;
            place(order);
        });
        _chooser->open();
    }

    void place(const PrintOrder& order)
    {
        print(_running, order).forget();
        close();
    }

    const std::shared_ptr<RunningJob> _running;
    const PrintManager::IsOpen _isOpen;
    QFormLayout* const _form = new QFormLayout;
    QLabel* const _preview = new QLabel;
    QComboBox* const _printer = new QComboBox;
    QSpinBox* const _previewPage = new QSpinBox;
    QSpinBox _copies;
    QSpinBox _firstPage;
    QSpinBox _lastPage;
    QComboBox* _mediaSize = nullptr;
    QComboBox* _orientation = nullptr;
    QComboBox* _quality = nullptr;
    QCheckBox* _annotations = nullptr;
    QCheckBox* _autoRotate = nullptr;
    QCheckBox* _border = nullptr;
    QComboBox* _scaleType = nullptr;
    QPushButton* _print = nullptr;
    int _printerChoice = 0;
    int _previewNumber = 0;
    std::shared_ptr<QFileDialog> _chooser; // for the file to print to
    ChoiceReader _choiceReader;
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
    const QPointer window(windowForDialog()); // the user may turn to another program meanwhile
    QPlatformPrinterSupportPlugin::get(); // the thread that loads it opens a window for each password that is missing
    const auto hands = makeShared<BusyHands>();
    co_await toPool(); // the print server may be silent for long
    const auto printers = QPrinterInfo::availablePrinterNames();
    const auto usual = printers.isEmpty() ? QString() : QPrinterInfo::defaultPrinterName();
    const auto printer = QPrinterInfo::printerInfo(usual.isEmpty() ? printers.value(0) : usual);
    co_await toUi();
    co_await hands->pause(); // or the dialog would take the next strokes, and the next Enter would print
    if (_shown)
        _shown->close();
    _shown = new PrintDialog(std::move(running), _isOpen, printers, printer); // deletes itself when it is closed
    _shown->winId(); // gives the dialog its window, which then stays above the program's
    _shown->windowHandle()->setTransientParent(window);
    _shown->open();
}
