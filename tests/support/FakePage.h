#pragma once

#include <document/IPdfAnnotation.h>
#include <document/IPdfPage.h>

// Page without a document.
class FakePage : public IPdfPage {
public:
    explicit FakePage(PageRotation rotation = PageRotation::None, const PaperSize& size = {600, 800})
        : _rotation(rotation), _size(size)
    {
    }

    std::shared_ptr<IPdfDocument> document() const override { return nullptr; }
    quint32 pageNumber() const override { return 3; }
    PageRotation rotation() const override { return _rotation; }
    PaperSize paperSize() const override { return _size; }
    Rectangle2D bounds() const override { return {0, 0, _size.dimensions().width(), _size.dimensions().height()}; }
    Rectangle2D cropBounds() const override { return bounds(); }
    double resolution() const override { return 1; }
    Matrix2D defaultMatrix() const override { return {}; }
    bool hasAnnotations() const override { return isMarked; }
    quint64 revision() const override { return 0; }
    Task<QByteArray> renderThumbnail(quint32, quint32, bool, bool, std::stop_token) override { co_return QByteArray(); }
    std::vector<std::shared_ptr<IPdfAnnotation>> searchAnnotations(const AnnotationSearchQuery&) override { return {}; }
    std::vector<std::shared_ptr<IPdfViewport>> searchViewports() override { return {}; }
    std::vector<std::shared_ptr<IPdfWidget>> formFields() override { return {}; }
    std::shared_ptr<const IPdfTextElement> extractText() override { return nullptr; }

    bool isMarked = false;

private:
    PageRotation _rotation;
    PaperSize _size;
};
