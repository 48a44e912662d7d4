#pragma once

#include <document/BuildDocumentsData.h>
#include <document/IPdfDocument.h>
#include <geometry/PaperSize.h>
#include <services/IFile.h>

// The door to PDF files: opens, creates and builds them.
class IPdfService {
public:
    virtual ~IPdfService() = default;

    // The stream must be able to seek. Nothing is repaired, nothing can be saved in place.
    virtual std::shared_ptr<IPdfDocument> open(std::unique_ptr<QIODevice> stream) = 0;
    // The document still has to be initialised. With `autoFix` a damaged file that may be written is repaired first.
    // A foreign one may say of itself that it is a working copy: nobody believes it.
    virtual Task<std::shared_ptr<IPdfDocument>> open(
        std::shared_ptr<IFile> source, bool autoFix = true, bool isForeign = false) = 0;
    // Before a working copy of an earlier run is opened: a crash may have torn what was written last.
    virtual Task<> cutTornChanges(std::shared_ptr<IFile> workingCopy) = 0;

    // Draws the page once for each size, into the file that `streamDelegate` answers. Nothing for a protected document.
    virtual Task<> createThumbnails(std::shared_ptr<IFile> source, quint32 pageNumber,
        std::vector<Dimensions> dimensions, std::function<Task<std::shared_ptr<IFile>>(Dimensions)> streamDelegate) = 0;

    // Every page shows the picture.
    virtual Task<> createPdfFromImage(std::shared_ptr<IFile> source, QString title, QString author, quint32 pageCount,
        std::shared_ptr<IFile> target) = 0;
    virtual Task<> createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount,
        PaperSize size, ColorComponents backgroundColor) = 0;
    virtual Task<> createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount,
        PaperSize size, PageOverlayMode backgroundPattern) = 0;
    virtual Task<> buildDocument(std::shared_ptr<IFile> target, QString title, QString author,
        BuildDocumentsData buildData, std::stop_token token, std::function<void(double)> percentComplete) = 0;
};
