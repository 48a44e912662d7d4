#pragma once

#include <engine/PDFDoc.h>

#include <map>

namespace rudu {

// Annotations and form field values of a document, for transfer to another copy of it (XFDF).
class FDFDoc {
public:
    // Extracts markup annotations and field values. Links, widgets and other annotations stay with the document.
    static FDFDoc extract(const PDFDoc& document);
    // Throws if the data is not XFDF, or contains a DTD, because that could refer to external entities.
    static FDFDoc fromXfdf(const QByteArray& xml);

    void setPdfFileName(const QString& name) { _pdfFileName = name; }
    QByteArray toXfdf() const;
    int countAfter(int lastPage) const; // number of annotations on later pages
    // Replaces older versions of the same annotations. Skips annotations and values whose page or field does not exist.
    // Returns the annotations that were added or replaced, by page number.
    std::map<int, std::vector<Annot>> mergeInto(PDFDoc& document) const;

private:
    struct PlacedAnnot {
        int pageNumber;
        Annot annot;
    };

    QString _pdfFileName;
    std::vector<PlacedAnnot> _annots;
    std::map<QString, std::vector<QString>> _fields; // values by field name
};

} // namespace rudu
