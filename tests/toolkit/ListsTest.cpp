#include <QQmlComponent>
#include <QQmlEngine>
#include <QSignalSpy>
#include <support/Await.h>
#include <support/Desk.h>
#include <toolkit/FocusKeeper.h>
#include <toolkit/lists/ListReorder.h>
#include <toolkit/lists/ListSelection.h>
#include <toolkit/lists/ListWheel.h>
#include <toolkit/NumberEntry.h>
#include <toolkit/PointerHub.h>

namespace {

// Shows letters in a list of the toolkit in a real window.
class ListsTest : public testing::Test {
protected:
    ListsTest()
    {
        selection.setItems(&items);
        selection.setSelectedItems(&selected);
        _engine.addImportPath("qrc:/qt/qml");
        _engine.setOutputWarningsToStandardError(false);
        QObject::connect(&_engine, &QQmlEngine::warnings, [](const QList<QQmlError>& warnings) {
            for (const auto& warning : warnings)
                ADD_FAILURE() << warning.toString().toStdString();
        });
    }

    static QString text(const ObservableCollection<QString>& letters)
    {
        return QStringList(letters.begin(), letters.end()).join("");
    }

    void show(const QByteArray& properties, int width = 400)
    {
        create("ItemList { id: list; height: 300; width: " + QByteArray::number(width) + "; " + properties + R"(
            delegate: ListItem {
                required property int index
                required property var item
                width: list.cellWidth
                height: list.itemHeight
                text: item
                checked: list.isSelected(item)
                onClicked: list.press(index)
            } })",
            {{"items", QVariant::fromValue(&items)}, {"selectedItems", QVariant::fromValue(&selected)}});
        grid = view->findChild<QQuickItem*>("grid");
    }
    void create(const QByteArray& markup, const QVariantMap& properties = {})
    {
        QQmlComponent component(&_engine);
        component.setData("import QtQuick\nimport Quillmark.Toolkit\n" + markup, {});
        // Destroyed first, because the next list can only restore a position that the previous one has stored.
        view.reset();
        view.reset(qobject_cast<QQuickItem*>(component.createWithInitialProperties(properties)));
        ASSERT_TRUE(view) << component.errorString().toStdString();
        view->setParentItem(desk.window.contentItem());
        desk.frame();
    }
    bool isShownAsSelected(int index)
    {
        QQuickItem* row = nullptr;
        QMetaObject::invokeMethod(grid, "itemAtIndex", Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
        return row && row->property("checked").toBool();
    }
    double offset() const { return grid->property("contentY").toDouble(); }
    void turnWheel(const QPointF& place, int angle)
    {
        QWheelEvent step(place, place, {}, {0, angle}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&desk.window, &step);
    }

    ObservableCollection<QString> items{{"a", "b", "c", "d", "e", "f", "g", "h", "i", "j"}};
    ObservableCollection<QString> selected;
    ListSelection selection;

private:
    QQmlEngine _engine;

protected:
    Desk desk;
    std::unique_ptr<QQuickItem> view;
    QQuickItem* grid = nullptr;
};

} // namespace

TEST_F(ListsTest, selectsItemsAndRangesAndInvertsTheSelection)
{
    selection.isMultiple = true;
    selection.press(2, {});
    selection.press(6, Qt::ShiftModifier);
    selection.press(4, {});
    EXPECT_EQ(text(selected), "cdfg");
    selection.invert();
    EXPECT_EQ(text(selected), "abehij");
    selection.selectRange(9, 1, false);
    EXPECT_EQ(text(selected), "a");
    selection.selectNone();
    selection.invert();
    EXPECT_EQ(text(selected), "abcdefghij");
    selection.invert();
    EXPECT_EQ(text(selected), "");

    selection.isMultiple = false;
    selection.isNeverEmpty = true;
    selection.press(3, {});
    selection.press(5, {});
    selection.press(5, {});
    EXPECT_EQ(text(selected), "f");
    items.remove("f");
    EXPECT_EQ(text(selected), "") << "the removed item is still selected";
}

TEST_F(ListsTest, replacedSelectionIsNotChanged)
{
    selected.add("b");
    ObservableCollection<QString> other({"c"});
    selection.setSelectedItems(&other);
    ObservableCollection<QString> otherItems({"c", "d"});
    selection.setItems(&otherItems);
    selection.press(1, {});
    EXPECT_EQ(text(selected), "b");
    EXPECT_EQ(text(other), "d");
}

TEST_F(ListsTest, draggingASelectedItemMovesTheWholeSelection)
{
    struct Case {
        const char* selected;
        int columns;
        QPointF from;
        QPointF to;
        const char* order;
    };
    for (const auto& [chosen, columns, from, to, order] : {
             Case{"", 1, {5, 15}, {5, 79}, "acdefghbij"}, // dropped after the eighth item
             Case{"", 1, {5, 75}, {5, -20}, "habcdefgij"}, // dropped above the first item
             Case{"", 1, {5, 15}, {5, 130}, "acdefghijb"}, // dropped below the last item
             Case{"", 1, {5, 75}, {5, 84}, "abcdefghij"}, // dropped where it was
             Case{"dbh", 1, {5, 35}, {5, 61}, "acefbdhgij"},
             Case{"dbh", 1, {5, 45}, {5, 1}, "eabcdfghij"}, // the dragged item is not selected
             Case{"", 4, {15, 5}, {39, 15}, "acdefghbij"}, // dropped at the end of the second row
             Case{"", 4, {15, 5}, {39, 95}, "acdefghijb"},
             Case{"", 4, {45, 5}, {5, 5}, "abcdefghij"}, // pressed next to the items, so that none is dragged
         }) {
        items.clear();
        items.addRange({"a", "b", "c", "d", "e", "f", "g", "h", "i", "j"});
        for (const char* letter = chosen; *letter; ++letter)
            selected.add(QString(QLatin1Char(*letter)));
        ListReorder reorder;
        reorder.items = &items;
        reorder.selectedItems = &selected;
        reorder.itemWidth = reorder.itemHeight = 10;
        reorder.columns = columns;
        int changes = 0;
        QObject::connect(&reorder, &ListReorder::moved, [&] { ++changes; });
        reorder.beginDrag(from);
        reorder.dragTo(to);
        reorder.drop();
        EXPECT_EQ(text(items), order);
        EXPECT_EQ(changes, text(items) == "abcdefghij" ? 0 : 1) << order;
        EXPECT_EQ(text(selected), chosen);
    }
}

TEST_F(ListsTest, clicksSelectAndDragsReorder)
{
    show("isMultiple: true; canReorder: true");
    const auto press = [&](double y) {
        desk.mouseDown({100, y});
        desk.mouseUp({100, y});
    };
    press(60);
    press(150);
    EXPECT_EQ(text(selected), "bd");
    EXPECT_TRUE(isShownAsSelected(1));
    EXPECT_FALSE(isShownAsSelected(2));
    press(60);
    EXPECT_FALSE(isShownAsSelected(1));

    desk.mouseDown({100, 20});
    for (int y = 25; y <= 130; y += 15)
        desk.mouseMove({100, double(y)});
    desk.mouseUp({100, 130});
    EXPECT_EQ(text(items), "bcadefghij");
    EXPECT_EQ(text(selected), "d");
    EXPECT_EQ(offset(), 0) << "the list was dragged, not the item";
}

TEST_F(ListsTest, touchScrollsWithoutReordering)
{
    show("canReorder: true");
    desk.fingerDown(1, {100, 200});
    for (int y = 190; y >= 70; y -= 20) {
        desk.fingerMove(1, {100, y});
        QTest::qWait(5);
    }
    desk.fingerUp(1, {100, 70});
    EXPECT_EQ(text(items), "abcdefghij");
    EXPECT_GT(offset(), 50);
}

TEST_F(ListsTest, longPressReordersOrOpensTheMenu)
{
    show("canReorder: true");
    const auto rest = [&](const QPoint& point) {
        desk.fingerDown(1, point);
        EXPECT_TRUE(QTest::qWaitFor([&] { return view->property("isLongPressed").toBool(); }));
    };
    rest({100, 20});
    for (int y = 30; y <= 130; y += 20)
        desk.fingerMove(1, {100, y});
    desk.fingerUp(1, {100, 130});
    EXPECT_EQ(text(items), "bcadefghij");
    EXPECT_EQ(offset(), 0);

    QSignalSpy held(view.get(), SIGNAL(longPressed(int)));
    rest({100, 60});
    desk.fingerUp(1, {100, 60});
    EXPECT_EQ(held.value(0).value(0), 1);
    view->forceActiveFocus(Qt::TabFocusReason);
    QTest::keyClick(&desk.window, Qt::Key_Down);
    QTest::keyClick(&desk.window, Qt::Key_Menu);
    EXPECT_EQ(held.value(1).value(0), 1);
    EXPECT_EQ(text(selected), "") << "opening the menu has selected the item";
    EXPECT_EQ(text(items), "bcadefghij");

    EXPECT_TRUE(QTest::qWaitFor([&] { return !view->property("isLongPressed").toBool(); }));
    desk.fingerDown(1, {100, 60});
    desk.fingerUp(1, {100, 60});
    EXPECT_EQ(text(selected), "c");
}

TEST_F(ListsTest, palmDoesNotReorderItems)
{
    PointerHub::of(desk.window);
    show("canReorder: true");
    desk.fingerDown(1, {100, 20});
    EXPECT_TRUE(QTest::qWaitFor([&] { return view->property("isLongPressed").toBool(); }));
    desk.fingerMove(1, {100, 130});
    desk.pen(QEvent::TabletMove, {300, 250}, Qt::NoButton);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !view->property("isLongPressed").toBool(); }));
    EXPECT_EQ(text(items), "abcdefghij");

    QTest::qWait(600); // waits until the pen counts as removed, while the first hand still touches the screen
    desk.fingers().stationary(1).press(2, {100, 20}, &desk.window).commit();
    EXPECT_TRUE(QTest::qWaitFor([&] { return view->property("isLongPressed").toBool(); }));
    for (int y = 30; y <= 130; y += 20)
        desk.fingers().stationary(1).move(2, {100, y}, &desk.window).commit();
    desk.fingers().stationary(1).release(2, {100, 130}, &desk.window).commit();
    EXPECT_EQ(text(items), "bcadefghij");
}

TEST_F(ListsTest, wheelScrollsByTheSameDistancePerNotch)
{
    const ListWheel wheel;
    create(R"(Flickable {
        width: 400; height: 300; contentHeight: 1000
        Flickable { objectName: "inner"; width: 400; height: 280; contentHeight: 980 } })");
    const auto* const innerList = view->findChild<QQuickItem*>("inner");
    const auto isAt = [](const QQuickItem& list, double place) {
        return std::abs(list.property("contentY").toDouble() - place) < 0.01;
    };
    const struct {
        int angle, steps;
        double inner, outer;
    } turns[] = {
        {-120, 1, 100, 0}, {-120, 3, 400, 0}, {-120, 1, 500, 0}, // quick notches do not add up to a flick
        {-15, 16, 700, 0}, // small steps of a touchpad
        {-120, 2, 700, 200}, {120, 1, 600, 200}, // the outer list scrolls once the inner one is at its end
    };
    for (const auto& [angle, steps, inner, outer] : turns) {
        for (int i = 0; i < steps; ++i)
            turnWheel({50, 10}, angle);
        EXPECT_TRUE(waitUntil([&] { return isAt(*innerList, inner) && isAt(*view, outer); }, 2000)) << inner;
    }
}

// Qt rounds the position of a list to whole pixels. If the row height is fractional, this can be beyond the end.
TEST_F(ListsTest, wheelScrollsBackFromBeyondTheEnd)
{
    const ListWheel wheel;
    create(R"(Flickable {
        width: 400; height: 300; contentHeight: 1000
        Flickable { objectName: "inner"; width: 400; height: 280; contentHeight: 979.8 } })");
    auto* const innerList = view->findChild<QQuickItem*>("inner");
    innerList->setProperty("contentY", 700);
    turnWheel({50, 10}, -120);
    EXPECT_TRUE(waitUntil([&] { return view->property("contentY").toDouble() > 99; }, 2000));
    turnWheel({50, 10}, 120);
    EXPECT_TRUE(waitUntil([&] { return innerList->property("contentY").toDouble() < 601; }, 2000));
}

// In lists such as those of combo boxes, the row under the mouse pointer scrolls itself into view.
TEST_F(ListsTest, wheelStopsIfTheListScrollsItself)
{
    ListWheel wheel;
    create(R"(Flickable {
        function showLastRow() { contentY = 44 * Math.ceil((contentY + height) / 44) - height }
        width: 100; height: 300; contentHeight: 4400; onContentYChanged: Qt.callLater(showLastRow) })");
    turnWheel({50, 290}, -120);
    wheel.pause();
    for (int ms = 16; ms < 400; ms += 16) {
        wheel.setCurrentTime(ms);
        QCoreApplication::processEvents();
    }
    EXPECT_GT(view->property("contentY").toDouble(), 20);
    EXPECT_LT(view->property("contentY").toDouble(), 150);
}

TEST_F(ListsTest, scrollPositionIsRestoredByKey)
{
    items.clear();
    for (int number = 1; number <= 100; ++number)
        items.add(QString::number(number));
    const QByteArray thumbnails = "itemWidth: 80; itemHeight: 95; scrollKey: 'pages'";
    show(thumbnails, 600);
    EXPECT_EQ(view->property("columns"), 7);
    QMetaObject::invokeMethod(view.get(), "scrollTo", Q_ARG(int, 19));
    EXPECT_TRUE(QTest::qWaitFor([&] { return offset() == 190; }));
    view->forceActiveFocus();
    QMetaObject::invokeMethod(view.get(), "showItem", Q_ARG(int, 99));
    EXPECT_EQ(offset(), 15 * 95 - 300);
    desk.frame();
    EXPECT_EQ(desk.window.activeFocusItem()->property("index"), 12 * 7)
        << "the arrow keys do not begin at a visible item";
    QMetaObject::invokeMethod(view.get(), "showItem", Q_ARG(int, 98));
    EXPECT_EQ(offset(), 15 * 95 - 300);

    QTest::qWait(10);
    show(thumbnails, 600);
    EXPECT_TRUE(QTest::qWaitFor([&] { return offset() == 15 * 95 - 300; }));
    show("scrollKey: 'others'");
    QTest::qWait(50);
    EXPECT_EQ(offset(), 0);
}

TEST_F(ListsTest, scrollPositionIsRestoredWithRowsOfDifferentHeights)
{
    const FocusKeeper keeper(desk.window);
    // Uses window coordinates, because a list only estimates the position of a row in its content.
    const auto place = [&](int index) {
        QQuickItem* row = nullptr;
        QMetaObject::invokeMethod(view.get(), "itemAtIndex", Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
        return row ? row->mapToScene({}).y() : -1000;
    };
    for (const int row : {199, 120, 60}) {
        const QByteArray rows = "RowList { width: 300; height: 300; model: 200; scrollKey: " + QByteArray::number(row)
            + "; delegate: ListItem { required property int index; width: 300; height: index < 100 ? 44 : 70 } }";
        create(rows);
        QTest::qWait(10);
        QMetaObject::invokeMethod(view.get(), "positionViewAtIndex", Q_ARG(int, row), Q_ARG(int, 1)); // ListView.Center
        const double left = place(row);
        EXPECT_GT(left, 0);
        QTest::qWait(10);

        create(rows);
        EXPECT_TRUE(QTest::qWaitFor([&] { return std::abs(place(row) - left) < 1; })) << row << ": " << place(row);
        QTest::keyClick(&desk.window, Qt::Key_B);
        view->forceActiveFocus();
        desk.frame();
        EXPECT_NEAR(place(row), left, 12) << "the list has scrolled although the focused row was visible";
        EXPECT_GE(desk.window.activeFocusItem()->mapToScene({}).y(), 0);
    }
}

TEST(NumberEntry, correctsInvalidInput)
{
    struct Case {
        double min;
        double max;
        const char* typed;
        const char* shown;
        double value;
        const char* left;
    };
    for (const auto& [min, max, typed, shown, value, left] : {
             Case{1, 10, "25", "10", 10, "10"},
             Case{1, 10, "0", "1", 1, "1"},
             Case{1, 10, "007", "7", 7, "7"},
             Case{1, 10, "x", "5", 5, "5"},
             Case{1, 10, "-", "-", 5, "5"},
             Case{1, 100, "1 2", "12", 12, "12"},
             Case{1, 100, "۲۰", "20", 20, "20"}, // from a Persian keyboard
             Case{1, 100, "２０", "20", 20, "20"}, // from a Japanese keyboard
             Case{10, 99, "4", "4", 5, "10"}, // not corrected yet, because the user may be typing 45
             Case{10, 39, "4", "10", 10, "10"},
             Case{-99, -10, "-4", "-4", 5, "-10"},
             Case{1, 10, "99999999999", "10", 10, "10"},
         }) {
        NumberEntry entry;
        entry.from = min;
        entry.to = max;
        entry.value = 5;
        QObject::connect(&entry, &NumberEntry::edited, [&](double number) { entry.value = number; });
        const QString text = entry.type(QString::fromUtf8(typed));
        EXPECT_EQ(text, shown) << typed;
        EXPECT_EQ(entry.value, value) << typed;
        EXPECT_EQ(entry.leave(text), left) << typed;
    }
}

TEST(NumberEntry, acceptsPointAndCommaInEveryLocale)
{
    const QLocale before;
    for (const char* const language : {"en_US", "de_DE", "fa_IR"}) {
        QLocale::setDefault(QLocale(QLatin1String(language)));
        for (const char* const typed : {"2.5", "2,5", "۲٫۵", "0.998", "0,998"}) {
            NumberEntry entry;
            QObject::connect(&entry, &NumberEntry::edited, [&](double number) { entry.value = number; });
            entry.commit(QString::fromUtf8(typed));
            EXPECT_EQ(entry.value, typed[0] == '0' ? 0.998 : 2.5) << language << ' ' << typed;
        }
    }
    QLocale::setDefault(before);
}

TEST(NumberEntry, showsTheNearestBoundBeforeApplyingIt)
{
    NumberEntry entry;
    entry.from = 0.5;
    entry.to = 72;
    entry.value = 12;
    QObject::connect(&entry, &NumberEntry::edited, [&](double number) { entry.value = number; });
    EXPECT_EQ(entry.commit("100"), "72");
    EXPECT_EQ(entry.value, 12);
    EXPECT_EQ(entry.commit("72"), "72");
    EXPECT_EQ(entry.value, 72);
    EXPECT_EQ(entry.commit("1.50"), "1.5");
    EXPECT_EQ(entry.commit("one"), "1.5");
}
