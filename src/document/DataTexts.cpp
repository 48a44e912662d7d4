#include <document/DataTexts.h>

DataFreeText::DataFreeText(const std::shared_ptr<IPdfFreeText>& source, bool populateElements)
    : DataMarkupBase(source, populateElements), _fontSize(source->fontSize()), _foreground(source->foreground())
{
}

std::shared_ptr<DataFreeText> DataFreeText::createNew(std::shared_ptr<IPdfPage> page, QString text,
    const Rectangle2D& bounds, UFloat fontSize, ColorComponents foreground)
{
    auto record = std::make_shared<DataFreeText>();
    record->setPage(std::move(page));
    record->setBounds(bounds);
    record->setContents(std::move(text));
    record->_fontSize = fontSize;
    record->_foreground = foreground;
    record->rebuildAppearance();
    return record;
}

DataNote::DataNote(const std::shared_ptr<IPdfNote>& source, bool populateElements)
    : DataMarkupBase(source, populateElements)
{
}
