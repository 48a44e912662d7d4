#pragma once

#include <framework/Task.h>
#include <geometry/Dimensions.h>

#include <QByteArray>
#include <QRect>

// What the print dialog lets the user choose besides the printer.
enum class PrintOption {
    Copies,
    MediaSize,
    Orientation,
    MediaType,
    PrintQuality,
    Annotations,
    AutoRotate,
    PageRange,
    Border,
    ScaleType
};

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
    std::vector<PrintOption> options; // in the order in which the dialog shows them
    quint32 pageCount = 0;
    std::function<Dimensions(quint32 pageNumber)> pageSize; // points
    // The pixels row by row from the top, without gaps: red, green, blue and alpha, a byte each, colours premultiplied.
    std::function<QByteArray(const PrintPageRequest&)> drawPage;
    std::function<void()> completed; // called once: printed, cancelled and failed alike
};

class IPrintManager {
public:
    virtual ~IPrintManager() = default;

    // Shows the print dialog for this job, in place of any earlier one. Done once the dialog is on screen.
    virtual Task<> print(PrintJob job) = 0;
};
