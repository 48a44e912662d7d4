#pragma once

#include <services/IPrintManager.h>

#include <map>
#include <QBuffer>
#include <QImage>

// Print task with 14 pages and two printers. The test supplies the paper sizes of the printers.
class FakePrintTask : public IPrintTask {
public:
    FakePrintTask()
    {
        _job.title = QStringLiteral("Garden plan.pdf");
        _job.pageCount = 14;
    }

    std::map<QString, TaskSource<PrinterPapers>> papers{{"Hall", {}}, {"Office", {}}};
    std::vector<PrintChoices> orders;
    bool hasFile = true; // result of `print`, which is false if the user cancels the file dialog

    void answer(const QString& printer, const QStringList& sizes)
    {
        PrinterPapers answered;
        for (const QString& size : sizes)
            answered.sizes.push_back({size, size});
        papers.at(printer).complete(answered);
    }

    const PrintJob& job() const override { return _job; }
    QStringList printers() const override { return {"Hall", "Office"}; }
    QString defaultPrinter() const override { return QStringLiteral("Office"); }
    Task<PrinterPapers> papersOf(QString printer) const override { return papers.at(printer).task(); }
    CreateImageHandler preview(quint32, const PrintChoices& choices) const override
    {
        return
            [isLandscape = choices.isLandscape](Dimensions room, std::stop_token) { return draw(room, isLandscape); };
    }
    Task<bool> print(PrintChoices choices) override
    {
        orders.push_back(std::move(choices));
        co_return hasFile;
    }

private:
    static Task<QByteArray> draw(Dimensions room, bool isLandscape)
    {
        const QSize paper = isLandscape ? QSize(297, 210) : QSize(210, 297);
        QImage sheet(paper.scaled(int(room.width()), int(room.height()), Qt::KeepAspectRatio), QImage::Format_RGB32);
        sheet.fill(Qt::white);
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        sheet.save(&file, "png");
        co_return file.data();
    }

    PrintJob _job;
};
