#pragma once

#include <pdf/PdfRuduAnnotationBase.h>

class PdfRuduLink : public PdfRuduAnnotationBase, public virtual IPdfLink {
public:
    using PdfRuduAnnotationBase::PdfRuduAnnotationBase;

    QUrl uri() const final;
    std::shared_ptr<IPdfPage> targetPage() const final;
    std::optional<Point2D> targetPoint() const final;

    // It leads to an address or to a page. What else a document may ask for (running a script, opening a file) is never
    // done.
    bool isValid() const override;

protected:
    struct Values;
    std::shared_ptr<AnnotationValues> readValues() const override;
};
