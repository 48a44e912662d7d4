#include <QQmlComponent>
#include <QQmlEngine>
#include <support/Await.h>
#include <support/Desk.h>
#include <toolkit/ViewHelpers.h>

namespace {

constexpr auto markup = R"(
import QtQuick
import QtQuick.Controls

Item {
    width: 200; height: 100

    Item {
        Slider { objectName: "slider"; Item { objectName: "mark" } }
        Flickable { objectName: "deep" }
    }
    Flickable {
        objectName: "list"
        width: 200; height: 100
        contentWidth: 200; contentHeight: 1000
        Item { objectName: "entry"; y: 500; width: 50; height: 40 }
        Item { objectName: "chapter"; y: 200; width: 50; height: 300 }
        Item { objectName: "end"; y: 990; width: 50; height: 10 }
    }
    Item {
        objectName: "panel"
        states: [State { name: "Open"; PropertyChanges { target: panel; opacity: 0.5 } }, State { name: "Closed" }]
        transitions: Transition { NumberAnimation { property: "opacity"; duration: 50 } }
        id: panel
    }
}
)";

class ViewHelpers : public testing::Test {
protected:
    ViewHelpers()
    {
        QQmlComponent component(&_engine);
        component.setData(markup, QUrl());
        _root.reset(qobject_cast<QQuickItem*>(component.create()));
        if (!_root)
            throw std::runtime_error(component.errorString().toStdString());
        _root->setParentItem(desk.window.contentItem());
    }
    QQuickItem* item(const char* name) const { return _root->findChild<QQuickItem*>(QLatin1String(name)); }
    double offset() const { return item("list")->property("contentY").toDouble(); }

    Desk desk;

private:
    QQmlEngine _engine;
    std::unique_ptr<QQuickItem> _root;
};

} // namespace

TEST_F(ViewHelpers, findsTheNearestItemOfAType)
{
    EXPECT_EQ(tryFindParent(item("mark"), "QQuickSlider"), item("slider"));
    EXPECT_EQ(tryFindParent(item("slider"), "QQuickSlider"), nullptr);
    // The nearest match, and not one that is nested more deeply.
    EXPECT_EQ(tryFindChild(item("list")->parentItem(), "QQuickFlickable"), item("list"));
    EXPECT_EQ(tryFindChild(item("mark"), "QQuickItem"), nullptr);
}

TEST_F(ViewHelpers, waitsForTheTransitionsOfAState)
{
    const auto opening = gotoStateAsync(item("panel"), "Open");
    EXPECT_FALSE(opening.isDone());
    EXPECT_TRUE(await(opening));
    EXPECT_EQ(item("panel")->opacity(), 0.5);

    EXPECT_FALSE(await(gotoStateAsync(item("panel"), "Unknown")));
    EXPECT_EQ(item("panel")->property("state"), "Open");

    const auto overtaken = gotoStateAsync(item("panel"), "Closed");
    EXPECT_TRUE(await(gotoStateAsync(item("panel"), "Open")));
    EXPECT_FALSE(await(overtaken));
}

TEST_F(ViewHelpers, scrollsAsLittleAsNeeded)
{
    const struct {
        const char* item;
        double from, to;
    } cases[] = {
        {"entry", 0, 450}, // scrolls to the end of the entry, with a margin of 10
        {"entry", 460, 460}, // already visible
        {"entry", 800, 490}, // scrolls to the beginning of the entry
        {"chapter", 0, 190}, // the item is larger than the view
        {"end", 0, 900}, // limited by the end of the content
    };
    for (const auto& [name, from, to] : cases) {
        item("list")->setProperty("contentY", from);
        scrollIntoView(item("list"), item(name), {0, 10, 0, 10}, false);
        EXPECT_EQ(offset(), to) << name;
        EXPECT_EQ(item("list")->property("contentX"), 0);
    }

    scrollIntoView(item("list"), item("entry"));
    EXPECT_EQ(offset(), 900);
    EXPECT_TRUE(waitUntil([&] { return offset() == 500; }));
}
