#pragma once

#include <document/IPdfAppearance.h>
#include <engine/Element.h>

// An image in an appearance stream.
class PdfRuduImage : public virtual IPdfImage {
public:
    explicit PdfRuduImage(const rudu::Element& element)
        : _image(element.image), _opacity(Proportion::clamp(element.state.fillOpacity))
    {
    }

    PdfObjectType objectType() const final { return PdfObjectType::Image; }
    PdfObjectState objectState() const final { return PdfObjectState::Attached; }
    Dimensions size() const final { return {double(_image.width()), double(_image.height())}; }
    Proportion opacity() const final { return _opacity; }
    QByteArray stream() const final { return _image.toPng(); }

private:
    const rudu::Image _image;
    const Proportion _opacity;
};
