#pragma once

#include <document/IPdfService.h>

class IPrintManager;

class PdfService : public IPdfService {
public:
    // The documents that this service opens are printed by `printManager`.
    explicit PdfService(std::shared_ptr<IPrintManager> printManager = nullptr);

    std::shared_ptr<IPdfDocument> open(std::unique_ptr<QIODevice> stream) override;
    Task<std::shared_ptr<IPdfDocument>> open(
        std::shared_ptr<IFile> source, bool autoFix, bool isUntrusted = false) override;
    Task<> truncateIncompleteUpdate(std::shared_ptr<IFile> workingCopy) override;
    Task<> createThumbnails(std::shared_ptr<IFile> source, quint32 pageNumber, std::vector<Dimensions> dimensions,
        std::function<Task<std::shared_ptr<IFile>>(Dimensions)> streamDelegate) override;
    Task<> createPdfFromImage(std::shared_ptr<IFile> source, QString title, QString author, quint32 pageCount,
        std::shared_ptr<IFile> target) override;
    Task<> createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount, PaperSize size,
        ColorComponents backgroundColor) override;
    Task<> createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount, PaperSize size,
        PageOverlayMode backgroundPattern) override;
    Task<> buildDocument(std::shared_ptr<IFile> target, QString title, QString author, BuildDocumentsData buildData,
        std::stop_token token, std::function<void(double)> percentComplete) override;

private:
    std::shared_ptr<IPrintManager> _printManager;
};
