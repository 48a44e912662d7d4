#pragma once

#include <services/CreateImageHandler.h>

#include <QRect>
#include <QStringList>
#include <QVariant>

// Requests the pixels of a page, or of a part of it.
struct PrintPageRequest {
    quint32 pageNumber = 1;
    quint32 width = 0; // size of the whole page in pixels
    quint32 height = 0;
    bool includeAnnotations = true; // form fields are always included
    QRect part; // area to render, in pixels of the whole page
};

// Document to be printed. `pageSize` and `drawPage` are called on the thread pool, `completed` on any thread.
struct PrintJob {
    QString title;
    QString name; // name of the document's file, or its title
    quint32 pageCount = 0;
    std::function<Dimensions(quint32 pageNumber)> pageSize; // points
    // Returns premultiplied RGBA pixels, 8 bits per channel, from top to bottom without padding.
    std::function<QByteArray(const PrintPageRequest&)> drawPage;
    std::function<void()> completed; // called exactly once, also after a failure or if the user cancels
};

// A paper size that a printer supports.
struct PrinterPaper {
    QString name;
    QVariant size; // identifies the size for the print system
};

struct PrinterPapers {
    std::vector<PrinterPaper> sizes; // never empty
    int defaultIndex = 0;
};

// The user's settings in the print dialog.
struct PrintChoices {
    QString printer; // empty: print to a PDF file
    int copies = 1;
    PrinterPaper paper;
    bool isLandscape = false;
    int dotsPerInch = 300;
    bool hasAnnotations = true;
    bool isAutoRotated = true; // rotate pages to match the orientation of the paper
    quint32 firstPage = 1;
    quint32 lastPage = 1;
    bool hasMargins = true;
    bool isFitted = true; // scale to fit the paper; otherwise actual size
};

// A document whose print dialog is open. Destroying the task without calling `print` cancels the job.
class IPrintTask {
public:
    virtual ~IPrintTask() = default;

    virtual const PrintJob& job() const = 0;
    virtual QStringList printers() const = 0;
    virtual QString defaultPrinter() const = 0; // printer that was used last, or the system default; may be empty

    // May take long, because it queries the print server.
    virtual Task<PrinterPapers> papersOf(QString printer) const = 0;
    // Returns a function that renders a preview of a printed page.
    virtual CreateImageHandler preview(quint32 pageNumber, const PrintChoices& choices) const = 0;
    // Starts to print, without waiting for the end. Returns false if the user has chosen to print to a PDF file, but
    // canceled the file dialog or selected an open document.
    virtual Task<bool> print(PrintChoices choices) = 0;
};

class IPrintManager {
public:
    virtual ~IPrintManager() = default;

    // Opens the print dialog for this job, and closes that of an earlier job. Does not wait for the new dialog to
    // close.
    virtual Task<> print(PrintJob job) = 0;
};
