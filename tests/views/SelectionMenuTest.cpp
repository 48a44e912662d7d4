#include "WorkspaceFixture.h"

#include <context/tools/ITools.h>
#include <document/DataShapes.h>
#include <support/TextPdf.h>
#include <viewer/pages/DocumentViewerPage.h>
#include <views/document/SelectionMenuCode.h>

namespace {

class SelectionMenuTest : public WorkspaceViewTest {
protected:
    SelectionMenuTest() { context().tools().selectTool(ToolType::Pan); }

    std::shared_ptr<IPdfMarkup> add(const std::shared_ptr<DataMarkupBase>& record)
    {
        const auto annotation = await(document->addAnnotation(record));
        EXPECT_TRUE(waitUntil([&] { return viewer().pages().front()->content()->isComplete(); }));
        return annotation;
    }

    const std::shared_ptr<ContextDoc> document = open(2);
};

} // namespace

TEST(SelectionMenuCode, menuDoesNotCoverTheSelection)
{
    const QSizeF view(800, 600);
    const QSizeF bar(400, 50);
    const QSizeF panels(280, 300);
    const struct {
        QRectF selection;
        QPointF bar;
        QPointF panels;
    } cases[] = {
        {{300, 200, 200, 60}, {200, 142}, {260, 268}}, // bar above the selection, and panels below it
        {{300, 20, 200, 60}, {200, 88}, {260, 146}}, // no room for the bar above the selection
        {{700, 450, 90, 60}, {392, 392}, {512, 84}}, // no room for the panels below the selection
        {{0, 150, 100, 300}, {8, 92}, {416, 150}}, // no room for the panels above or below the selection
        {{-50, -50, 900, 700}, {200, 8}, {8, 150}}, // no room outside of the selection
        {{300, 20, 200, 505}, {200, 490}, {8, 123}}, // the bar avoids the page indicator at the lower edge
    };
    for (const auto& [selection, barPlace, panelsPlace] : cases) {
        const QRectF placed = SelectionMenuCode::placeBar(selection, view, bar, {});
        EXPECT_EQ(placed.topLeft(), barPlace) << selection.x();
        EXPECT_EQ(SelectionMenuCode::placePanels(selection, view, placed, panels, {}).topLeft(), panelsPlace)
            << selection.x();
    }
}

TEST(SelectionMenuCode, menuAvoidsTheRadialMenu)
{
    const QSizeF view(1200, 700);
    const QRectF covered(700, 300, 324, 324);
    for (const double x : {550, 800, 1100}) {
        const QRectF selection(x, 400, 80, 20);
        const QRectF bar = SelectionMenuCode::placeBar(selection, view, {400, 50}, covered);
        EXPECT_FALSE(bar.intersects(covered)) << x;
        EXPECT_FALSE(bar.intersects(selection)) << x;
        const QRectF panels = SelectionMenuCode::placePanels(selection, view, bar, {150, 200}, covered);
        EXPECT_FALSE(panels.intersects(covered) || panels.intersects(bar)) << x;
    }
    const QRectF selection(750, 100, 80, 20);
    EXPECT_EQ(SelectionMenuCode::placeBar(selection, view, {400, 50}, covered),
        SelectionMenuCode::placeBar(selection, view, {400, 50}, {}));
}

TEST(SelectionMenuCode, menuAvoidsThePageIndicator)
{
    const QSizeF view(1200, 700);
    for (const double x : {100, 560, 700}) {
        const QRectF selection(x, 20, 80, 600);
        const QRectF bar = SelectionMenuCode::placeBar(selection, view, {400, 50}, {});
        EXPECT_EQ(bar.top(), 628) << x;
        EXPECT_FALSE(bar.intersects({532, 644, 136, 48})) << x;
    }
    const QRectF word(560, 670, 80, 60); // at the bottom of the view
    EXPECT_EQ(SelectionMenuCode::placeBar(word, view, {400, 50}, {}).left(), 400);
}

// Users may turn pages with a pedal, which sends these keys, while they copy annotations from one page to the next.
TEST_F(SelectionMenuTest, pageKeysWorkAfterAClickInTheMenu)
{
    add(DataRectangle::createNew(
        document->getPage(1), {250, 450, 400, 520}, 3, ColorPalette::blue, ColorPalette::transparent));
    tap(place({250, 480}));
    ASSERT_TRUE(waitUntil([&] { return item("bar").isVisible(); }));
    press("edit");
    key(Qt::Key_PageDown);
    EXPECT_TRUE(waitUntil([&] { return viewer().currentPage() == 2; }));
}

TEST_F(SelectionMenuTest, menuChangesTheTappedAnnotation)
{
    const auto drawing = std::dynamic_pointer_cast<IPdfRectangle>(add(DataRectangle::createNew(
        document->getPage(1), {250, 450, 400, 520}, 3, ColorPalette::blue, ColorPalette::transparent)));
    EXPECT_FALSE(item("bar").isVisible());
    tap(place({250, 480}));
    ASSERT_TRUE(waitUntil([&] { return item("bar").isVisible(); }));
    layOut();
    EXPECT_LT(item("bar").mapRectToScene(item("bar").boundingRect()).bottom(), place({300, 520}).y());

    press("edit");
    layOut();
    const auto steps = document->changeCount.value();
    press("#16d59d");
    EXPECT_TRUE(waitUntil([&] { return drawing->strokeColor() == ColorComponents(0xFF16D59D); }));
    EXPECT_TRUE(waitUntil([&] { return document->changeCount.value() == steps + 1; }));
    key(Qt::Key_Right);
    EXPECT_TRUE(waitUntil([&] { return drawing->strokeColor() == ColorComponents(0xFF004B70); }));
    takePictures();

    key(Qt::Key_Escape);
    EXPECT_TRUE(waitUntil([&] { return !item("bar").isVisible(); }));
    press("pages");
    tap(place({400, 480})); // closes the panel, and selects the annotation at the same time
    ASSERT_TRUE(waitUntil([&] { return item("bar").isVisible(); }));
    press("delete");
    EXPECT_TRUE(waitUntil([&] { return drawing->objectState() != PdfObjectState::Attached; }));
    EXPECT_FALSE(item("bar").isVisible());
}

TEST_F(SelectionMenuTest, tapOnTheSelectionReopensTheMenuWithAnyTool)
{
    const auto record = [&](double x) {
        return DataRectangle::createNew(
            document->getPage(1), {x, 450, x + 50, 500}, 3, ColorPalette::blue, ColorPalette::red);
    };
    const std::vector<std::shared_ptr<IPdfElement>> drawings{add(record(250)), add(record(350))};
    auto& selected = workspace->documentVM()->selectedElements;
    selected.addRange(drawings);
    for (const ToolType tool : {ToolType::GroupSelect, ToolType::TextInsert, ToolType::ShapeRectangle}) {
        context().tools().selectTool(tool);
        ASSERT_TRUE(waitUntil([&] { return item("bar").isVisible(); }));
        dialogs->answers = {false};
        press("flatten");
        ASSERT_TRUE(waitUntil([&] { return !item("bar").isVisible(); }));
        tap(place({325, 475})); // between the two shapes
        EXPECT_TRUE(waitUntil([&] { return item("bar").isVisible(); })) << static_cast<int>(tool);
        EXPECT_EQ(selected.items(), drawings);
    }
}

TEST_F(SelectionMenuTest, ctrlASelectsTheTextOfTheCurrentPage)
{
    open("letter.pdf", textPdf({"Dear neighbour", "Yours"}));
    workspace->documentVM()->changePage(2);
    key(Qt::Key_A, Qt::ControlModifier);
    EXPECT_TRUE(waitUntil([&] { return item("bar").isVisible(); }));
    const auto& text = workspace->documentVM()->selectedText;
    ASSERT_EQ(text.count(), 1);
    EXPECT_EQ(text.at(0)->toString(), "Yours");
}
