#pragma once

#include <pdf/PdfRuduAnnotationBase.h>

class PdfRuduLink : public PdfRuduAnnotationBase, public virtual IPdfLink {
public:
    using PdfRuduAnnotationBase::PdfRuduAnnotationBase;

    QUrl uri() const final { return values<Values>()->uri; }
    std::shared_ptr<IPdfPage> targetPage() const final;
    std::optional<Point2D> targetPoint() const final { return values<Values>()->targetPoint; }

    // Whether the link leads to a URL or to a page. Other actions, such as running a script or opening a file, are
    // never executed.
    bool isValid() const override;

protected:
    struct Values : AnnotationValues {
        QUrl uri;
        std::weak_ptr<PdfRuduPage> targetPage; // weak, because pages have references to their links
        std::optional<Point2D> targetPoint;
    };
    std::shared_ptr<AnnotationValues> readValues() const override;
};
