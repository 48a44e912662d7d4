#include <gtest/gtest.h>
#include <platform/RadialService.h>
#include <platform/RotaryDial.h>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>
#include <support/Await.h>

namespace {

class Dial : public IRotaryDial { };

class RadialServiceTest : public testing::Test {
protected:
    void longPress()
    {
        dial->pressed(true);
        EXPECT_TRUE(waitUntil([&] { return service.highlighted() >= 0; }));
        dial->pressed(false);
    }
    void press()
    {
        dial->pressed(true);
        dial->pressed(false);
    }

    const std::shared_ptr<Dial> dial = std::make_shared<Dial>();
    RadialService service{{dial}, RadialServiceItem::create};
    const std::shared_ptr<IRadialServiceItem> opacity = service.addItem(2, "Opacity");
    // First in the menu although it is added last, because the menu is sorted by type.
    const std::shared_ptr<IRadialServiceItem> protractor = service.addItem(1, "Protractor");
};

} // namespace

TEST_F(RadialServiceTest, onlyTheSelectedItemReceivesDialEvents)
{
    std::vector<double> degrees;
    std::vector<Point2D> clicks;
    const auto turns = opacity->rotated.subscribe([&](Angle angle) { degrees.push_back(std::round(angle.degrees())); });
    const auto presses = opacity->actioned.subscribe([&](const Point2D& place) { clicks.push_back(place); });
    dial->turned(1);
    press();
    EXPECT_TRUE(degrees.empty() && clicks.empty());

    service.trySelectItem(opacity);
    service.setEnabled(false); // another screen covers the document
    dial->turned(1);
    press();
    service.setEnabled(true);
    dial->turned(1);
    dial->turned(-2);
    press();
    dial->contactStarted({10, 20, 30, 60});
    press();
    EXPECT_EQ(degrees, (std::vector<double>{-5, 10})); // clockwise rotations are negative
    EXPECT_EQ(clicks, (std::vector<Point2D>{{0, 0}, {20, 40}}));
}

TEST_F(RadialServiceTest, longPressOpensTheMenuAndTheNextPressSelects)
{
    int selections = 0;
    int turns = 0;
    const auto selected = opacity->isSelected().changed.subscribe([&](auto*, bool, bool is) { selections += is; });
    const auto turned = protractor->rotated.subscribe([&](Angle) { ++turns; });
    service.trySelectItem(protractor);
    longPress();
    EXPECT_EQ(service.highlighted(), 0);
    dial->turned(3); // wraps around
    EXPECT_EQ(service.highlighted(), 1);
    press();
    EXPECT_EQ(service.highlighted(), -1);
    EXPECT_EQ(service.selectedItem().value(), opacity);
    EXPECT_FALSE(protractor->isSelected().value());
    EXPECT_EQ(turns, 0);
    service.pick(1); // reported although it is already selected, because the user may have closed its tool
    EXPECT_EQ(selections, 2);
}

TEST_F(RadialServiceTest, removingTheSelectedItemDoesNotAssignTheDialToAnother)
{
    service.trySelectItem(opacity);
    dial->controlAcquired(); // the user returns from another program
    EXPECT_TRUE(opacity->isSelected().value());
    service.removeItem(opacity);
    EXPECT_EQ(service.selectedItem().value(), protractor);
    dial->controlAcquired();
    EXPECT_FALSE(protractor->isSelected().value()); // otherwise, the protractor would appear on the page
    service.pick(0);
    EXPECT_TRUE(protractor->isSelected().value());
    service.removeItem(protractor);
    EXPECT_EQ(service.selectedItem().value(), nullptr);
    dial->controlAcquired();
}

TEST_F(RadialServiceTest, invalidMenuItemsAreRejected)
{
    EXPECT_THROW(service.addItem(6, "Volume"), ArgumentOutOfRangeError);
    EXPECT_EQ(service.entries().size(), 2);
    EXPECT_THROW(RadialServiceItem("Nothing", "", 0), ArgumentOutOfRangeError);
}

TEST(RotaryDialKeys, repeatedEventsOfAHeldKeyCountAsOnePress)
{
    RotaryDialKeys dial;
    QWindow window;
    std::vector<bool> events;
    const auto presses = dial.pressed.subscribe([&](bool isPressed) { events.push_back(isPressed); });
    const auto send = [&](QEvent::Type type) {
        QKeyEvent event(type, Qt::Key_F9, Qt::NoModifier);
        QCoreApplication::sendEvent(&window, &event);
    };
    for (int i = 0; i < 3; ++i) {
        send(QEvent::KeyPress);
        send(QEvent::KeyRelease);
    }
    EXPECT_TRUE(waitUntil([&] { return events.size() > 1; }));
    EXPECT_EQ(events, (std::vector{true, false}));
}
