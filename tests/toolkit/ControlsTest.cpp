#include "MarkupDesk.h"

#include <framework/Commands.h>
#include <QClipboard>
#include <QGuiApplication>
#include <QStyleHints>

namespace {

class ControlsTest : public MarkupDesk { };

} // namespace

TEST_F(ControlsTest, controlsAreVisibleInLightAndDarkTheme)
{
    showPage();
    item("focused").forceActiveFocus(Qt::TabFocusReason);
    const auto pictures = takePictures("Controls");
    EXPECT_GT(pictures.light.pixelColor(5, 5).lightness(), 240);
    EXPECT_LT(pictures.dark.pixelColor(5, 5).lightness(), 50);

    const QRect icon = item("drawn").mapRectToScene(item("drawn").boundingRect()).toRect();
    int lightest = 0; // brightness of the strokes of the icon
    for (int x = icon.left(); x < icon.right(); ++x)
        lightest = std::max(lightest, pictures.dark.pixelColor(x, icon.center().y()).lightness());
    EXPECT_GT(lightest, 150);
}

// Subpixel rendering must be used for both icons and text, or for neither.
TEST_F(ControlsTest, iconsAreAntialiasedLikeText)
{
    show("Item { IconPresenter { name: 'Save'; color: 'black' } Label { x: 50; text: 'Save'; color: 'black' } }");
    const QImage seen = desk.window.grabWindow();
    const auto hasRims = [&](int left) {
        int dark = 0;
        int colored = 0;
        for (int y = 0; y < 24; ++y)
            for (int x = left; x < left + 24; ++x) {
                dark += seen.pixelColor(x, y).lightness() < 50;
                colored += seen.pixelColor(x, y).hslSaturation() > 0;
            }
        EXPECT_GT(dark, 20);
        return colored > 0;
    };
    EXPECT_EQ(hasRims(0), hasRims(50));
}

TEST_F(ControlsTest, themeFollowsTheDesktopPalette)
{
    show("Rectangle { color: Theme.panel }");
    for (const bool isDark : {true, false}) {
        QGuiApplication::setPalette(QPalette(isDark ? Qt::black : Qt::white));
        QCoreApplication::processEvents();
        EXPECT_EQ(view->property("color").value<QColor>().lightness() < 100, isDark);
    }
    QGuiApplication::setPalette(QPalette());
}

TEST_F(ControlsTest, changesRejectedByTheViewModelAreNotShown)
{
    showPage();
    for (const char* name : {"toggle", "tick", "swatch"}) {
        const auto& control = item(name);
        view->setProperty("refused", true);
        press(control);
        EXPECT_TRUE(control.property("checked").toBool()) << name;
        view->setProperty("refused", false); // the control must still follow the view model
        EXPECT_FALSE(control.property("checked").toBool()) << name;
    }
    EXPECT_EQ(view->property("edits"), "false");
    view->setProperty("edits", QString());

    auto& box = item("box");
    press(box);
    QTest::keyClick(&desk.window, Qt::Key_End);
    QTest::keyClick(&desk.window, Qt::Key_X);
    QTest::keyClick(&desk.window, Qt::Key_Return);
    press(item("toggle")); // leaving the field must not report the text again
    EXPECT_EQ(box.property("text"), "Garden plan");
    EXPECT_EQ(view->property("edits"), "Garden planxtrue");
}

TEST_F(ControlsTest, buttonsRunTheirCommandOnlyWhileItIsEnabled)
{
    for (const char* type : {"PushButton", "IconButton", "ListItem", "Tab", "Toggle", "CheckField", "SidebarButton",
             "SidebarToggle", "SidebarMenuItem"}) {
        int runs = 0;
        DelegateCommand<int> command([&](int steps) { runs += steps; });
        show(QByteArray(type) + R"( { property bool free: true; text: "Go"; enabled: free; commandParameter: 3 })",
            {{"command", QVariant::fromValue<ICommand*>(&command)}});
        press(*view);
        EXPECT_EQ(runs, 3) << type;
        EXPECT_FALSE(view->property("checked").toBool()) << type;
        runs = 0;
        view->forceActiveFocus();
        QTest::keyClick(&desk.window, Qt::Key_Return);
        // Enter does not toggle switches, but submits the form.
        EXPECT_EQ(runs, view->property("checkable").toBool() ? 0 : 3) << type;
        runs = 0;

        command.setIsEnabled(false);
        EXPECT_FALSE(view->isEnabled()) << type;
        press(*view);
        view->setProperty("free", false);
        command.setIsEnabled(true);
        EXPECT_FALSE(view->isEnabled()) << type;
        view->setProperty("free", true);
        EXPECT_TRUE(view->isEnabled()) << type;
        EXPECT_EQ(runs, 0) << type;
        view.reset();
    }
}

TEST_F(ControlsTest, longTouchShowsTheToolTipButSlowClickPresses)
{
    show(R"(Item {
        property int clicks
        IconButton { objectName: "save"; x: 100; y: 100; hoverEnabled: true; text: "Save"; onClicked: ++clicks }
    })");
    const auto& button = item("save");
    const QPoint centre = button.mapToScene(button.boundingRect().center()).toPoint();
    const auto isNameShown = [&] {
        QTest::qWait(QGuiApplication::styleHints()->mousePressAndHoldInterval() + 200);
        return std::ranges::any_of(button.childItems(), [](const QQuickItem* child) {
            const auto* const sheet = child->property("item").value<QObject*>();
            return sheet && sheet->property("visible").toBool();
        });
    };
    desk.fingerDown(1, centre);
    EXPECT_TRUE(isNameShown());
    desk.fingerUp(1, centre);
    EXPECT_EQ(view->property("clicks").toInt(), 0);

    QTest::mouseMove(&desk.window, centre);
    ASSERT_TRUE(QTest::qWaitFor([&] { return button.property("hovered").toBool(); }));
    desk.mouseDown(centre);
    EXPECT_FALSE(isNameShown());
    desk.mouseUp(centre);
    EXPECT_EQ(view->property("clicks").toInt(), 1);

    desk.fingerDown(1, centre); // the mouse pointer is still over the button
    EXPECT_TRUE(isNameShown());
    desk.fingerUp(1, centre);
    EXPECT_EQ(view->property("clicks").toInt(), 1);
}

TEST_F(ControlsTest, sidebarButtonPlacesIconLabelAndArrow)
{
    show("SidebarButton { width: 200; height: 44; icon.name: 'Save'; label: 'Save'; showArrow: true }");
    const auto place = [&](const char* name) {
        return item(name).mapRectToItem(view.get(), QRectF({}, item(name).size())).toRect();
    };
    EXPECT_EQ(place("icon"), QRect(10, 10, 24, 24));
    EXPECT_EQ(place("label"), QRect(48, 10, 142, 24));
    EXPECT_EQ(place("arrow"), QRect(184, 19, 6, 6));
    view->setProperty("label", "");
    EXPECT_EQ(place("icon"), QRect(88, 10, 24, 24));
    EXPECT_FALSE(item("label").isVisible());
}

TEST_F(ControlsTest, swipeChangesThePageOfAFlipView)
{
    show(R"(FixedFlipView {
        width: 400; height: 300; highlightMoveDuration: 10
        model: 3
        delegate: Item { width: 400; height: 300 }
    })");
    view->setProperty("currentIndex", 1);
    EXPECT_TRUE(waitUntil([&] { return view->property("contentX") == 400; }));
    EXPECT_FALSE(view->property("isFlipTouchInitiated").toBool());
    desk.fingerDown(1, {300, 100});
    for (int x = 280; x >= 60; x -= 20)
        desk.fingerMove(1, {x, 100});
    desk.fingerUp(1, {60, 100});
    EXPECT_TRUE(waitUntil([&] { return view->property("currentIndex") == 2; }));
    EXPECT_TRUE(view->property("isFlipTouchInitiated").toBool());
}

TEST_F(ControlsTest, sliderFollowsThePointerAndThenTheViewModel)
{
    show("ValueSlider { id: slider; property real wanted; width: 300; from: 1; to: 20; value: 7; onMoved: value => "
         "wanted = value }");
    const auto thumbAt = [&] {
        const QImage picture = desk.window.grabWindow();
        int x = 0; // the colored part of the track ends at the thumb
        while (x < 200 && picture.pixelColor(x + 1, 22).green() > picture.pixelColor(x + 1, 22).red() + 20)
            ++x;
        return x;
    };
    desk.mouseDown({70, 22});
    desk.mouseMove({90, 22});
    desk.mouseMove({180, 22});
    EXPECT_GT(view->property("wanted").toDouble(), 13);
    EXPECT_GT(thumbAt(), 150);
    desk.mouseUp({180, 22});
    EXPECT_LT(thumbAt(), 100);
}

TEST_F(ControlsTest, arrowKeyMovesASliderByOneStep)
{
    show("ValueSlider { property real last; value: 49; to: 100; onMoved: number => value = number; "
         "onChosen: number => last = number }");
    QTest::keyClick(&desk.window, Qt::Key_Tab);
    for (const auto& [key, value] : {std::pair{Qt::Key_Right, 50}, {Qt::Key_Right, 51}, {Qt::Key_Left, 50}}) {
        QTest::keyClick(&desk.window, key);
        EXPECT_EQ(view->property("last"), value);
    }
}

TEST_F(ControlsTest, typingAfterTabReplacesTheText)
{
    for (const char* type :
        {"TextBox { text: '8' }", "SimpleNumericTextBox { value: 8 }", "NumericTextBox { value: 8 }"}) {
        show("Item { " + QByteArray(type) + " }");
        QTest::keyClick(&desk.window, Qt::Key_Tab);
        QTest::keyClick(&desk.window, Qt::Key_1);
        EXPECT_EQ(desk.window.activeFocusItem()->property("text"), "1") << type;
        view.reset();
    }
}

TEST_F(ControlsTest, clickSelectsTheWholeNumber)
{
    for (const char* type : {"SimpleNumericTextBox { value: 87 }", "NumericTextBox { value: 87 }"}) {
        const auto isSelected = [&] { return desk.window.activeFocusItem()->property("selectedText") == "87"; };
        show("Item { " + QByteArray(type) + " }");
        press(*view->childItems().first());
        EXPECT_TRUE(waitUntil(isSelected)) << type;
        view.reset();

        // A drag over the number selects it as well, even if it starts at the end.
        show("Item { " + QByteArray(type) + " }");
        const QRectF box = view->childItems().first()->boundingRect();
        desk.mouseDown(box.center() + QPointF(15, 0));
        QCoreApplication::processEvents();
        desk.mouseMove(box.center() - QPointF(15, 0));
        desk.mouseUp(box.center() - QPointF(15, 0));
        QCoreApplication::processEvents();
        EXPECT_TRUE(isSelected()) << type;
        view.reset();
    }

    // A double click selects the number as well, even on its decimal point.
    show("Item { SimpleNumericTextBox { value: 4.5 } }");
    const QPointF centre = view->childItems().first()->boundingRect().center();
    desk.mouseDown(centre);
    desk.mouseUp(centre);
    QCoreApplication::processEvents();
    desk.mouseDown(centre);
    desk.mouse(QEvent::MouseButtonDblClick, centre, Qt::LeftButton);
    desk.mouseUp(centre);
    QCoreApplication::processEvents();
    EXPECT_EQ(desk.window.activeFocusItem()->property("selectedText"), "4.5");
}

TEST_F(ControlsTest, flyoutOpenedWithTheKeyboardGetsTheFocus)
{
    show(R"(PushButton {
        objectName: "opener"; text: "Choose"; onClicked: flyout.open()
        Flyout {
            id: flyout
            Column {
                ListItem { objectName: "one"; text: "One" }
                ListItem { objectName: "two"; text: "Two"; onClicked: flyout.close() }
            }
        }
    })");
    const auto isAt = [&](const char* name) {
        return waitUntil([&] {
            const auto* const focused = desk.window.activeFocusItem();
            return focused && focused->objectName() == name;
        });
    };
    view->forceActiveFocus(Qt::TabFocusReason);
    for (const auto& [key, place] : {std::pair{Qt::Key_Return, "one"}, {Qt::Key_Down, "two"}, {Qt::Key_Up, "one"},
             {Qt::Key_Tab, "two"}, {Qt::Key_Return, "opener"}}) {
        QTest::keyClick(&desk.window, key);
        EXPECT_TRUE(isAt(place)) << place;
    }
}

TEST_F(ControlsTest, doubleTapSelectsAWordAndOpensTheTextMenu)
{
    show("TextBox { y: 100; text: 'warranty liability' }");
    const QPoint firstWord(30, 122);
    for (int tap = 0; tap < 2; ++tap) {
        desk.fingerDown(1, firstWord);
        desk.fingerUp(1, firstWord);
    }
    const auto selection = [&] { return view->property("selectedText").toString(); };
    EXPECT_TRUE(waitUntil([&] { return selection() == "warranty"; }));
    auto* const menu = view->findChild<QObject*>("textMenu");
    EXPECT_TRUE(waitUntil([&] { return menu->property("opened").toBool(); }));
    QMetaObject::invokeMethod(menu->findChild<QObject*>("selectAll"), "clicked");
    EXPECT_EQ(selection(), "warranty liability");
    QMetaObject::invokeMethod(menu->findChild<QObject*>("cut"), "clicked");
    EXPECT_EQ(view->property("text"), "");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "warranty liability");
}

TEST_F(ControlsTest, growingViewStaysAtItsEndUnlessScrolledBack)
{
    show("Flickable { id: row; width: 200; contentWidth: 300; ScrollAnchor { view: row; isAcross: true } }");
    const auto isAt = [&](double place) { return waitUntil([&] { return view->property("contentX") == place; }); };
    EXPECT_TRUE(isAt(100));
    view->setProperty("contentWidth", 500);
    EXPECT_TRUE(isAt(300));
    view->setProperty("contentX", 50);
    view->setProperty("contentWidth", 600);
    QTest::qWait(300);
    EXPECT_TRUE(isAt(50));
}
