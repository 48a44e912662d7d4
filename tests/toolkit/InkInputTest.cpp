#include <support/Await.h>
#include <support/Desk.h>
#include <toolkit/InkInput.h>

namespace {

class InkInputTest : public testing::Test {
protected:
    InkInputTest()
    {
        pad.setProperty("strokeThickness", 8);
        QObject::connect(&pad, &InkInput::edited, [this](const PathGeometry2D& drawing) {
            offered.push_back(drawing.figures.size());
            if (!isRefused)
                pad.setData(drawing);
        });
    }

    void stroke(double y)
    {
        desk.penDown({20, y});
        desk.penMove({60, y});
        desk.penMove({100, y});
        desk.frame();
    }
    bool isInkAt(int x, int y) { return desk.window.grabWindow().pixelColor(x, y).lightness() < 50; }

    Desk desk;
    InkInput& pad = desk.add<InkInput>({0, 0, 120, 100});
    std::vector<std::size_t> offered;
    bool isRefused = false;
};

} // namespace

TEST_F(InkInputTest, strokeIsReportedWhenThePenIsLifted)
{
    stroke(20);
    EXPECT_TRUE(isInkAt(60, 20)); // while the pen is still down
    EXPECT_TRUE(offered.empty());
    desk.penUp({100, 20});
    stroke(50);
    desk.penUp({100, 50});
    ASSERT_EQ(offered.size(), 2);
    EXPECT_GT(offered[1], offered[0]);
    EXPECT_TRUE(isInkAt(60, 20) && isInkAt(60, 50));
    EXPECT_FALSE(isInkAt(60, 35));

    isRefused = true;
    stroke(80);
    EXPECT_TRUE(isInkAt(60, 80));
    desk.penUp({100, 80});
    EXPECT_FALSE(isInkAt(60, 80));

    pad.setData({});
    EXPECT_FALSE(isInkAt(60, 20));
    EXPECT_TRUE(pad.isEditing());
}

TEST_F(InkInputTest, resizingKeepsTheCurrentStroke)
{
    stroke(20);
    pad.setSize({200, 200});
    EXPECT_TRUE(isInkAt(60, 20));
    desk.penMove({150, 20});
    desk.penMove({150, 150});
    desk.frame();
    EXPECT_TRUE(isInkAt(150, 100));
    desk.penUp({150, 150});
    EXPECT_TRUE(isInkAt(60, 20) && isInkAt(150, 100));
}

TEST_F(InkInputTest, strokeIsKeptWhenADialogBlocksTheWindow)
{
    stroke(20);
    QEvent blocked(QEvent::WindowBlocked); // sent when a modal dialog opens
    QCoreApplication::sendEvent(&desk.window, &blocked);
    EXPECT_EQ(offered.size(), 1);
    EXPECT_TRUE(isInkAt(60, 20));
}

TEST_F(InkInputTest, palmLeavesNoInk)
{
    desk.fingerDown(0, {80, 80});
    desk.fingerMove(0, {100, 80});
    desk.frame();
    EXPECT_TRUE(isInkAt(90, 80));
    stroke(20);
    desk.penUp({100, 20});
    EXPECT_EQ(offered.size(), 1);
    EXPECT_TRUE(isInkAt(60, 20));
    EXPECT_FALSE(isInkAt(90, 80));
}
