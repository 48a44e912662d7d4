#pragma once

#include <services/CreateImageHandler.h>

#include <QRect>
#include <QStringList>
#include <QVariant>

// A part of a page, to be drawn as if the whole of it were this large.
struct PrintPageRequest {
    quint32 pageNumber = 1;
    quint32 width = 0; // pixels
    quint32 height = 0;
    bool includeAnnotations = true; // the form fields are always there
    QRect part; // of these pixels
};

// A document as the print manager needs it. Its functions are called on the pool.
struct PrintJob {
    QString title;
    QString name; // of the document's file; its title when there is none
    quint32 pageCount = 0;
    std::function<Dimensions(quint32 pageNumber)> pageSize; // points
    // The pixels row by row from the top, without gaps: red, green, blue and alpha, a byte each, colours premultiplied.
    std::function<QByteArray(const PrintPageRequest&)> drawPage;
    std::function<void()> completed; // called once: printed, cancelled and failed alike
};

// A size of paper that a printer takes.
struct PrinterPaper {
    QString name;
    QVariant size; // as the printer knows it
};

struct PrinterPapers {
    std::vector<PrinterPaper> sizes; // never empty
    int usual = 0; // its place among them
};

// What the user chooses before a document is printed.
struct PrintChoices {
    QString printer; // empty: a PDF file in place of one
    int copies = 1;
    PrinterPaper paper;
    bool isLandscape = false;
    int dotsPerInch = 300;
    bool hasAnnotations = true;
    bool isAutoRotated = true; // turn a page that lies across the sheet
    quint32 firstPage = 1;
    quint32 lastPage = 1;
    bool hasMargins = true;
    bool isFitted = true; // as large as fits; else in its real size
};

// A document that waits for these choices. Its job has ended when nobody holds it any more, and nothing is printed.
class IPrintTask {
public:
    virtual ~IPrintTask() = default;

    virtual const PrintJob& job() const = 0;
    virtual QStringList printers() const = 0;
    virtual QString usualPrinter() const = 0; // the one chosen last, or the system's; empty without any

    // The print server may be silent for long.
    virtual Task<PrinterPapers> papersOf(QString printer) const = 0;
    // A page as it will come out of the printer.
    virtual CreateImageHandler preview(quint32 pageNumber, const PrintChoices& choices) const = 0;
    // Done once the pages are on their way, or the user has chosen no file for them: then false.
    virtual Task<bool> print(PrintChoices choices) = 0;
};

class IPrintManager {
public:
    virtual ~IPrintManager() = default;

    // Asks the user how to print this job, in place of any earlier one. Done once the question is asked.
    virtual Task<> print(PrintJob job) = 0;
};
