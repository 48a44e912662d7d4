#include <document/DataTexts.h>

#include <document/IPdfPage.h>
#include <geometry/FrameworkSettings.h>

DataFreeText::DataFreeText(const std::shared_ptr<IPdfFreeText>& source, bool populateElements)
    : DataMarkupBase(source, populateElements), _style(source->style())
{
}

std::shared_ptr<DataFreeText> DataFreeText::createNew(std::shared_ptr<IPdfPage> page, QString text,
    const Rectangle2D& bounds, UFloat fontSize, ColorComponents foreground)
{
    auto record = std::make_shared<DataFreeText>();
    record->_style = {fontSize, foreground, page ? page->rotation() : PageRotation::None};
    record->setPage(std::move(page));
    record->setBounds(bounds);
    record->setContents(std::move(text));
    record->rebuildAppearance();
    return record;
}

DataNote::DataNote(const std::shared_ptr<IPdfNote>& source, bool populateElements)
    : DataMarkupBase(source, populateElements)
{
}

std::shared_ptr<DataNote> DataNote::createNew(std::shared_ptr<IPdfPage> page, const Point2D& center, QString text)
{
    constexpr double size = 31;
    constexpr Point2D middle(size / 2, size / 2);
    const ICanvasService& canvas = FrameworkSettings::canvas();
    Path2D disc(canvas.createCircle(middle, size / 2));
    disc.fill = 0xFF0DBEB2;
    // The icon is drawn with y pointing down. It is not rotated with the page, because viewers display notes upright.
    const Matrix2D toPage = Matrix2D::createFlipY(middle);
    Path2D paper(canvas
            .parseGeometry(QStringLiteral("M9.4,8L7,20h2.4l-0.2,3h14.1V8H9.4z M21.2,15.8V21h-9.9l0.1-1H20L21.2,"
                                          "15.8z"))
            .clone(toPage));
    paper.fill = 0xFFFFF1B4;

    auto record = std::make_shared<DataNote>();
    record->setPage(std::move(page));
    record->setBounds({center, size, size});
    record->setContents(std::move(text));
    record->setAppearance(std::make_shared<DataAppearance>(
        Rectangle2D(0, 0, size, size), std::vector<IVectorElement2D>{std::move(disc), std::move(paper)}));
    return record;
}
