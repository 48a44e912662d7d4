#pragma once

#include <engine/PDFDoc.h>

#include <map>

namespace rudu {

// The annotations and field values of a document on their own, to be carried to another copy of it.
class FDFDoc {
public:
    // Links, form fields and the like belong to the document, not to its readers: they are not among the annotations.
    static FDFDoc extract(const PDFDoc& document);
    // Fails on anything that is not XFDF, and on declarations of any kind: they could lead outside.
    static FDFDoc fromXfdf(const QByteArray& xml);

    void setPdfFileName(const QString& name) { _pdfFileName = name; }
    QByteArray toXfdf() const;
    int countAfter(int lastPage) const; // the annotations on pages that come after it
    // An annotation takes the place of its own older state. What belongs to a page or a field that is not there is left
    // out. Answers the annotations that are new there, by the number of their page.
    std::map<int, std::vector<Annot>> mergeInto(PDFDoc& document) const;

private:
    struct PlacedAnnot {
        int pageNumber;
        Annot annot;
    };

    QString _pdfFileName;
    std::vector<PlacedAnnot> _annots;
    std::map<QString, std::vector<QString>> _fields; // their values, by name
};

} // namespace rudu
