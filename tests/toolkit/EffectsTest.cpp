#include "MarkupDesk.h"

namespace {

class EffectsTest : public MarkupDesk {
protected:
    // Returns a screenshot as soon as it looks as expected, or after a few seconds.
    QImage waitFor(const std::function<bool(const QImage&)>& isRight)
    {
        QImage seen;
        EXPECT_TRUE(QTest::qWaitFor([&] {
            seen = desk.window.grabWindow();
            return isRight(seen);
        }));
        return seen;
    }
};

} // namespace

TEST_F(EffectsTest, shadowHasTheShapeOfTheVisibleContent)
{
    show(R"(
        Rectangle {
            width: 200; height: 100
            DropShadowPresenter {
                objectName: "shadowed"; x: 20; y: 20; shadowRadius: 4; shadowOffsetY: 30
                Item {
                    width: 100; height: 20
                    Rectangle { objectName: "left"; width: 20; height: 20; color: "red" }
                    Rectangle { x: 80; width: 20; height: 20; color: "red" }
                }
            }
        })");
    const auto isDark = [](const QImage& seen, int x) { return seen.pixelColor(x, 60).lightness() < 60; };
    const QImage seen = waitFor([&](const QImage& image) { return isDark(image, 30) && isDark(image, 110); });
    EXPECT_EQ(seen.pixelColor(70, 60), QColor(Qt::white)) << "the empty area between the items casts a shadow";
    const int edge = seen.pixelColor(41, 60).lightness();
    EXPECT_TRUE(edge > 60 && edge < 250) << "the edge of the shadow is not soft: " << edge;
    EXPECT_EQ(item("shadowed").implicitWidth(), 100);

    item("left").setX(40);
    waitFor([&](const QImage& image) { return isDark(image, 70) && !isDark(image, 30); });
}

TEST_F(EffectsTest, backDropBlursMovingContent)
{
    show(R"(
        Item {
            width: 200; height: 100
            Rectangle {
                id: behind
                anchors.fill: parent; color: "#4060a0"
                Rectangle { objectName: "stripe"; width: 10; height: 100; color: "white" }
            }
            BackDrop { x: 50; width: 150; height: 100; source: behind }
        })");
    const auto brightest = [](const QImage& seen) {
        int best = 50;
        for (int x = 50; x < 200; ++x)
            // Ignores the noise of the texture.
            if (seen.pixelColor(x, 50).lightness() > seen.pixelColor(best, 50).lightness() + 15)
                best = x;
        return best;
    };

    waitFor([](const QImage& seen) {
        return seen.pixelColor(150, 50).hslSaturation() > QColor("#4060a0").hslSaturation() + 20;
    });

    item("stripe").setX(120);
    const QImage seen = waitFor([&](const QImage& image) { return std::abs(brightest(image) - 125) < 10; });
    EXPECT_LT(seen.pixelColor(125, 50).lightness(), 230) << "the stripe has sharp edges";
    EXPECT_GT(seen.pixelColor(112, 50).lightness(), seen.pixelColor(180, 50).lightness() + 15);
}
