#pragma once

#include <document/IPdfDocument.h>
#include <framework/ReplaceFile.h>
#include <future>
#include <gtest/gtest.h>
#include <pdf/PdfRuduDocument.h>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <services/IFile.h>
#include <support/Await.h>
#include <support/FakeCanvas.h>
#include <thread>

// File on the disk, like those that the platform layer provides.
class DiskFile : public DirectoryItemBase<IFile> {
public:
    explicit DiskFile(QString path)
        : DirectoryItemBase(StorageType::External, DirectoryItemType::File), _path(std::move(path))
    {
    }

    QString name() const override { return QFileInfo(_path).fileName(); }
    QString path() const override { return _path; }
    QDateTime dateCreated() const override { return QFileInfo(_path).birthTime(); }
    QString contentType() const override { return QStringLiteral("application/pdf"); }
    QString extension() const override { return QStringLiteral(".pdf"); }
    QString fileType() const override { return QStringLiteral("PDF document"); }
    bool isReadOnly() const override { return isReadOnlyFile(_path); }
    Task<quint64> getSize() override { co_return quint64(QFileInfo(_path).size()); }
    Task<QDateTime> getDateModified() override { co_return QFileInfo(_path).lastModified(); }
    Task<FilePropertiesImage> getImageProperties() override { co_return imageProperties; }
    FilePropertiesImage imageProperties;
    Task<> setReadOnlyProperty(bool) override { co_return; }
    Task<std::unique_ptr<QIODevice>> openRead() override { return open(QIODevice::ReadOnly); }
    Task<std::unique_ptr<QIODevice>> openWrite() override { return open(QIODevice::ReadWrite); }
    Task<QString> readText() override { co_return QString::fromUtf8(content()); }
    Task<> writeText(QString text) override
    {
        replaceFile(_path, text.toUtf8());
        co_return;
    }
    Task<> appendText(QString text) override { return writeText(QString::fromUtf8(content()) + text); }
    Task<> copyFrom(QIODevice& source, QDateTime /*known*/ = {}) override
    {
        replaceFile(_path, source.readAll());
        co_return;
    }
    Task<> copyFrom(std::shared_ptr<IFile> source) override { co_await copyFrom(*co_await source->openRead()); }
    Task<> copyTo(QIODevice& destination) override
    {
        destination.write(content());
        co_return;
    }
    Task<> copyTo(std::shared_ptr<IFile> destination, std::stop_token) override
    {
        co_await destination->copyFrom(*co_await openRead());
    }
    Task<> sync() override { co_return; }
    Task<> remove(bool) override
    {
        QFile::remove(_path);
        co_return;
    }
    Task<> rename(QString) override { co_return; }

    QByteArray content() const
    {
        QFile file(_path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

private:
    Task<std::unique_ptr<QIODevice>> open(QIODevice::OpenMode mode)
    {
        auto file = std::make_unique<QFile>(_path);
        if (!file->open(mode))
            throw NotFoundError(file->errorString());
        co_return file;
    }

    QString _path;
};

// Locks the engine, as a long save does.
class BusyEngine {
public:
    explicit BusyEngine(std::shared_ptr<PdfRuduDocument> document)
    {
        std::promise<void> isHeld;
        _thread = std::jthread([&, document](const std::stop_token& token) {
            const EngineLock engine = document->lockEngine();
            isHeld.set_value();
            while (!token.stop_requested())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        });
        isHeld.get_future().wait();
    }

private:
    std::jthread _thread;
};

// Provides a folder for the files of each test.
class PdfTest : public testing::Test {
protected:
    PdfTest() { FakeCanvas::install(); }

    std::shared_ptr<DiskFile> file(const QString& name, const QByteArray& content = {}) const
    {
        auto file = std::make_shared<DiskFile>(_folder.filePath(name));
        if (!content.isNull())
            replaceFile(file->path(), content);
        return file;
    }

    std::shared_ptr<PdfRuduDocument> open(const QString& name, const QByteArray& content) const
    {
        const auto document = await(PdfRuduDocument::open(file(name, content), true, nullptr));
        document->initialize();
        return document;
    }

    // The pages are empty, and have a size of 600 × 800 points.
    static QByteArray pdfWithPages(int count) { return pdf(count, 0); }
    std::shared_ptr<PdfRuduDocument> documentWithPages(int count) const
    {
        return open(QStringLiteral("a.pdf"), pdfWithPages(count));
    }

    // Page 1 is 601 points wide, page 2 is 602 points wide, and so on, so that tests can tell them apart.
    std::shared_ptr<PdfRuduDocument> numberedDocument(int count) const
    {
        return open(QStringLiteral("a.pdf"), numberedPdf(count));
    }
    static QByteArray numberedPdf(int count) { return pdf(count, 1); }

private:
    static QByteArray pdf(int count, int growth)
    {
        const auto engine = rudu::PDFDoc::create();
        for (int i = 1; i <= count; ++i)
            engine->appendPage(engine->createPage({0, 0, 600.0 + i * growth, 800}));
        return engine->saveToBuffer();
    }

    QTemporaryDir _folder;
};

// Returns the original page numbers of a numbered document, in the order of the file.
inline std::vector<int> pageOrder(const std::shared_ptr<PdfRuduDocument>& document)
{
    std::vector<int> order;
    const EngineLock engine = document->lockEngine();
    for (int number = 1; number <= engine->pageCount(); ++number)
        order.push_back(int(engine->page(number).mediaBox().width()) - 600);
    return order;
}
