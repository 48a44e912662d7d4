#pragma once

#include <document/DataAnnotationBase.h>

class DataFreeText : public DataMarkupBase, public virtual IPdfFreeText {
public:
    DataFreeText() = default;
    explicit DataFreeText(const std::shared_ptr<IPdfFreeText>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::FreeText; }
    TextStyle style() const final { return _style; }

    void setFontSize(UFloat size) { _style.fontSize = size; }
    void setForeground(ColorComponents color) { _style.foreground = color; }

    // Regenerates the appearance. Call this after changing values.
    void rebuildAppearance() { setAppearance(DataAppearance::from(*this)); }

    static std::shared_ptr<DataFreeText> createNew(std::shared_ptr<IPdfPage> page, QString text,
        const Rectangle2D& bounds, UFloat fontSize, ColorComponents foreground);

private:
    TextStyle _style;
};

// A sticky note.
class DataNote : public DataMarkupBase, public virtual IPdfNote {
public:
    DataNote() = default;
    explicit DataNote(const std::shared_ptr<IPdfNote>& source, bool populateElements = false);

    PdfAnnotationType type() const final { return PdfAnnotationType::Note; }

    // Only transforms the bounds, because viewers always display notes upright.
    void transform(const Matrix2D& matrix) final { DataPageElementBase::transform(matrix); }

    // Creates a note whose icon is centered at this point.
    static std::shared_ptr<DataNote> createNew(std::shared_ptr<IPdfPage> page, const Point2D& center, QString text);
};
