#pragma once

#include <engine/PDFDoc.h>

namespace rudu {

// The annotations and field values of a document on their own, to be carried to another copy of it.
class FDFDoc {
public:
    static FDFDoc extract(const PDFDoc& document);
    // Fails on anything that is not XFDF, and on declarations of any kind: they could lead outside.
    static FDFDoc fromXfdf(const QByteArray& xml);

    void setPdfFileName(const QString& name) { _pdfFileName = name; }
    QString toXfdf() const;
    // Everything is entered, or nothing: an annotation replaces the one of the same id.
    void mergeInto(PDFDoc& document) const;

private:
    QString _pdfFileName;
};

} // namespace rudu
