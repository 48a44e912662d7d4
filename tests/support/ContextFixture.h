#pragma once

#include <context/documents/ContextDoc.h>
#include <document/DataTexts.h>
#include <document/IPdfPage.h>
#include <engine/PDFDoc.h>
#include <filesystem>
#include <framework/ReplaceFile.h>
#include <gtest/gtest.h>
#include <pdf/PdfService.h>
#include <platform/DirectoryWrapper.h>
#include <platform/FileWrapper.h>
#include <QTemporaryDir>
#include <support/Await.h>
#include <support/Canvas.h>
#include <support/FakeUserActivity.h>

// Tests with real PDF documents in a temporary folder.
class ContextTest : public testing::Test, protected IContextDocDelegate {
protected:
    using Doc = std::shared_ptr<ContextDoc>;

    ContextTest() { installCanvas(); }
    ~ContextTest() override
    {
        for (const auto& doc : _opened)
            await(doc->dispose());
    }

    QString path(const QString& name) const { return _folder.filePath(name); }

    QByteArray contentOf(const QString& name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    // Copies the data folder of open documents, in a state that a crash could leave. Repeats the copy if a file
    // disappears or shrinks meanwhile, because the documents continue to write there.
    void copyFolder(const QString& from, const QString& to) const
    {
        std::error_code failure;
        do {
            std::filesystem::remove_all(to.toStdString());
            std::filesystem::copy(
                from.toStdString(), to.toStdString(), std::filesystem::copy_options::recursive, failure);
        } while (
            (failure == std::errc::no_such_file_or_directory || failure == std::errc::io_error) && QFile::exists(from));
        ASSERT_FALSE(failure) << failure.message();
    }

    // Creates a PDF file of the user. Its pages have the widths 101, 102, …, so that tests can tell them apart.
    using AddContent = std::function<void(rudu::PDFDoc&)>;
    std::shared_ptr<UserPdfFile> createPdf(const QString& name, int pageCount, const AddContent& addContent = {}) const
    {
        const auto engine = rudu::PDFDoc::create();
        for (int page = 1; page <= pageCount; ++page)
            engine->appendPage(engine->createPage({0, 0, 100.0 + page, 200}));
        if (addContent)
            addContent(*engine);
        replaceFile(path(name), engine->saveToBuffer());
        return fileRecord(name);
    }

    std::shared_ptr<UserPdfFile> fileRecord(const QString& name) const
    {
        const auto record = std::make_shared<UserPdfFile>();
        record->data = makeShared<FileWrapper>(path(name), StorageType::External);
        record->name = name;
        record->path = path(name);
        return record;
    }

    Doc open(const std::shared_ptr<UserPdfFile>& source, const ContextDocStub& stub, quint32 maxHistoryStates = 50)
    {
        const auto scratchDir = makeShared<DirectoryWrapper>(path(scratchFolder), StorageType::Local);
        auto doc = await(ContextDoc::create(*this, stub, source, maxHistoryStates, scratchDir, pdfService));
        _opened.push_back(doc);
        await(doc->ensurePdfDocIsReady());
        return doc;
    }

    Doc openNew(int pageCount, const AddContent& addContent = {}, quint32 maxHistoryStates = 50)
    {
        const ContextDocStub stub{.isTemporary = false, .isModified = false, .sourceKey = "key a.pdf"};
        return open(createPdf("a.pdf", pageCount, addContent), stub, maxHistoryStates);
    }

    static std::vector<int> widths(IPdfDocForView& doc)
    {
        std::vector<int> widths;
        for (const auto& page : doc.getPages())
            widths.push_back(qRound(page->bounds().width()));
        return widths;
    }
    // Opens the file without a `ContextDoc`, as another program would.
    std::shared_ptr<IPdfDocument> read(const QString& name) const
    {
        auto pdf = await(pdfService->open(fileRecord(name)->data, false));
        pdf->initialize();
        return pdf;
    }

    // Makes the smallest possible edit: rotates a page. `turns` returns how often that was done.
    static Task<> turn(ContextDoc& doc, quint32 page = 1)
    {
        return doc.rotatePages(PagesRotateArgs({page}, PageRotation::Clockwise90, RotationDirection::Clockwise));
    }
    static Task<> annotate(ContextDoc& doc, quint32 page)
    {
        const auto note = std::make_shared<DataNote>();
        note->setPage(doc.getPage(page));
        note->setBounds({10, 10, 28, 28});
        co_await doc.addAnnotation(note);
    }
    static int turns(IPdfDocForView& doc, quint32 page = 1) { return int(doc.getPage(page)->rotation()) / 90; }

    const std::shared_ptr<IPdfService> pdfService = std::make_shared<PdfService>();
    QString scratchFolder = "Scratch";
    std::vector<QString> alerts;
    FakeUserActivity writer;

private:
    QString getCurrentAuthor() const override { return "Ann"; }
    const IUserActivity& userActivity() const override { return writer; }
    std::shared_ptr<const DataLock> dataLock() const override { return nullptr; }
    void alertScratchNotSaved(const QString& name, const QString&, bool) override { alerts.push_back(name); }
    void alertEditsLost(const QString& sourceName, const QString&) override { alerts.push_back("lost " + sourceName); }
    void alertNewVersion(const QString& sourceName) override { alerts.push_back("new " + sourceName); }
    void alertSourceDamaged(const QString& sourceName) override { alerts.push_back("damaged " + sourceName); }
    Task<> openOldVersion(std::shared_ptr<IFile>, Doc) override { return completedTask(); }

    QTemporaryDir _folder;
    std::vector<Doc> _opened; // disposed after the test, because open documents still write their working copies
};
