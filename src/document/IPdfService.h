#pragma once

#include <document/BuildDocumentsData.h>
#include <document/IPdfDocument.h>
#include <geometry/PaperSize.h>
#include <services/IFile.h>

// Opens and creates PDF files.
class IPdfService {
public:
    virtual ~IPdfService() = default;

    // The stream must be seekable. The document has no file, so it can only be saved with `saveAs`.
    virtual std::shared_ptr<IPdfDocument> open(std::unique_ptr<QIODevice> stream) = 0;
    // Call `initialize` before using the document. `autoFix` repairs a damaged file on disk, if it is writable. Set
    // `isUntrusted` for a file from outside the program, because a malicious file may falsely claim to be a working
    // copy.
    virtual Task<std::shared_ptr<IPdfDocument>> open(
        std::shared_ptr<IFile> source, bool autoFix = true, bool isUntrusted = false) = 0;
    // Removes a truncated incremental update, which a crash may have left, from the end of a working copy. Call this
    // before opening a working copy of an earlier run.
    virtual Task<> truncateIncompleteUpdate(std::shared_ptr<IFile> workingCopy) = 0;

    // Draws the page once for each size, and writes the image to the file that `streamDelegate` returns. Does nothing
    // for a password-protected document.
    virtual Task<> createThumbnails(std::shared_ptr<IFile> source, quint32 pageNumber,
        std::vector<Dimensions> dimensions, std::function<Task<std::shared_ptr<IFile>>(Dimensions)> streamDelegate) = 0;

    // Creates a document that shows the image on each page.
    virtual Task<> createPdfFromImage(std::shared_ptr<IFile> source, QString title, QString author, quint32 pageCount,
        std::shared_ptr<IFile> target) = 0;
    virtual Task<> createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount,
        PaperSize size, ColorComponents backgroundColor) = 0;
    virtual Task<> createPdf(std::shared_ptr<IFile> target, QString title, QString author, quint32 pageCount,
        PaperSize size, PageOverlayMode backgroundPattern) = 0;
    virtual Task<> buildDocument(std::shared_ptr<IFile> target, QString title, QString author,
        BuildDocumentsData buildData, std::stop_token token, std::function<void(double)> percentComplete) = 0;
};
