#include <framework/Hold.h>
#include <platform/PrintManager.h>
#include <platform/PrintSheet.h>

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QPushButton>
#include <QSpinBox>
#include <QWindow>

namespace {

// The job, and the promise that its end is told once, whoever lets go of it last.
struct RunningJob {
    explicit RunningJob(PrintJob newJob) : job(std::move(newJob)), completion(job.completed) { }
    const PrintJob job;
    const Hold completion;
};

Task<> printPages(std::shared_ptr<RunningJob> running, std::shared_ptr<QPrinter> printer, PrintSettings settings,
    quint32 firstPage, quint32 lastPage)
{
    co_await toPool();
    QPainter painter;
    if (!painter.begin(printer.get()))
        throw Error(QStringLiteral("The printer '%1' does not answer.").arg(printer->printerName()));
    const auto sheet = printer->pageLayout().fullRectPixels(printer->resolution()).size();
    for (quint32 page = firstPage; page <= lastPage; ++page) {
        if (page > firstPage && !printer->newPage())
            throw Error(QStringLiteral("The printer '%1' has stopped.").arg(printer->printerName()));
        paintSheet(painter, sheet, running->job, page, settings);
    }
}

class PrintDialog : public QDialog {
public:
    explicit PrintDialog(std::shared_ptr<RunningJob> job) : _running(std::move(job))
    {
        setWindowTitle(tr("Print %1").arg(_running->job.title));
        setAttribute(Qt::WA_DeleteOnClose);
        _preview->setMinimumSize(420, 560);
        _preview->setAlignment(Qt::AlignCenter);

        const int pageCount = int(_running->job.pageCount);
        _copies.setRange(1, 999);
        _firstPage.setRange(1, pageCount);
        _lastPage.setRange(1, pageCount);
        _lastPage.setValue(pageCount);
        _previewPage->setRange(1, pageCount);

        _printer->addItems(QPrinterInfo::availablePrinterNames());
        _printer->addItem(tr("Save as PDF file"));
        _form->addRow(tr("Printer"), _printer);
        for (const auto option : _running->job.options)
            addOption(option);
        _form->addRow(tr("Preview of page"), _previewPage);

        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        buttons->addButton(tr("Print"), QDialogButtonBox::AcceptRole);
        _form->addRow(buttons);
        auto* layout = new QHBoxLayout(this);
        layout->addLayout(_form);
        layout->addWidget(_preview, 1);

        connect(buttons, &QDialogButtonBox::accepted, this, [this] { startPrinting(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::close);
        connect(_printer, &QComboBox::currentIndexChanged, this, [this] { offerMediaSizes(); });
        connect(_previewPage, &QSpinBox::valueChanged, this, [this] { refresh(); });
        offerMediaSizes();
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
            return _form->addRow(tr("Copies"), &_copies);
        case PrintOption::MediaSize:
            _mediaSize = addChoice(tr("Paper size"), {});
            return;
        case PrintOption::Orientation:
            _orientation = addChoice(tr("Orientation"), {tr("Portrait"), tr("Landscape")});
            return;
        case PrintOption::MediaType:
            return; // the desktop's printing system offers it in the printer's own settings
        case PrintOption::PrintQuality:
            _quality = addChoice(tr("Quality"), {tr("Normal"), tr("Draft"), tr("High")});
            return;
        case PrintOption::Annotations:
            _annotations = addSwitch(tr("Annotations"), true);
            return;
        case PrintOption::AutoRotate:
            _autoRotate = addSwitch(tr("Turn pages to fit"), true);
            return;
        case PrintOption::PageRange:
            _form->addRow(tr("From page"), &_firstPage);
            return _form->addRow(tr("To page"), &_lastPage);
        case PrintOption::Border:
            _border = addSwitch(tr("Margins"), true);
            return;
        case PrintOption::ScaleType:
            _scaleType = addChoice(tr("Size"), {tr("Fit to paper"), tr("Actual size")});
            return;
        }
    }

    bool isToFile() const { return _printer->currentIndex() == _printer->count() - 1; }

    void offerMediaSizes()
    {
        if (_mediaSize) {
            auto sizes = QPrinterInfo::printerInfo(_printer->currentText()).supportedPageSizes();
            if (sizes.isEmpty())
                for (const auto id : {QPageSize::A4, QPageSize::A3, QPageSize::A5, QPageSize::Letter, QPageSize::Legal})
                    sizes.append(QPageSize(id));
            const QSignalBlocker quiet(_mediaSize);
            _mediaSize->clear();
            for (const auto& size : sizes)
                _mediaSize->addItem(size.name(), QVariant::fromValue(size));
            const auto usual = isToFile() ? QPageSize(QPageSize::A4)
                                          : QPrinterInfo::printerInfo(_printer->currentText()).defaultPageSize();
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
        QImage sheet(settings.layout.fullRect(QPageLayout::Point)
                         .size()
                         .scaled(dialog->_preview->size().expandedTo({420, 560}), Qt::KeepAspectRatio)
                         .toSize(),
            QImage::Format_RGB32);
        co_await toPool();
        sheet.fill(Qt::white);
        {
            QPainter painter(&sheet);
            paintSheet(painter, sheet.size(), running->job, page, settings);
        }
        co_await toUi();
        if (dialog && dialog->_previewNumber == number)
            dialog->_preview->setPixmap(QPixmap::fromImage(sheet));
    }

    void startPrinting()
    {
        const auto chosen = settings();
        const auto printer = std::make_shared<QPrinter>(
            _quality && _quality->currentIndex() == 1 ? QPrinter::ScreenResolution : QPrinter::HighResolution);
        if (isToFile()) {
            const auto name = QFileDialog::getSaveFileName(this, {}, _running->job.title + QStringLiteral(".pdf"));
            if (name.isEmpty())
                return;
            printer->setOutputFormat(QPrinter::PdfFormat);
            printer->setOutputFileName(name);
        } else {
            printer->setPrinterName(_printer->currentText());
            printer->setCopyCount(_copies.value());
        }
        // A page is a picture: more dots than this cost time and memory, and nobody sees them.
        const int mostDots = _quality && _quality->currentIndex() == 2 ? 600 : 300;
        printer->setResolution(qMin(printer->resolution(), mostDots));
        printer->setDocName(_running->job.title);
        printer->setPageLayout(chosen.layout);
        printer->setFullPage(true);
        const auto first = quint32(_firstPage.value());
        const auto last = quint32(qMax(_firstPage.value(), _lastPage.value()));
        printPages(_running, printer, chosen, first, last).forget();
        close();
    }

    const std::shared_ptr<RunningJob> _running;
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
    int _previewNumber = 0;
};

} // namespace

Task<> PrintManager::print(PrintJob job)
{
    auto running = std::make_shared<RunningJob>(std::move(job));
    co_await toUi();
    if (_shown)
        _shown->close();
    _shown = new PrintDialog(std::move(running)); // deletes itself when it is closed
    _shown->winId(); // gives the dialog its window, which then stays above the program's
    _shown->windowHandle()->setTransientParent(QGuiApplication::focusWindow());
    _shown->open();
}
