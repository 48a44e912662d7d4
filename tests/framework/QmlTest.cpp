#include <framework/MenuItem.h>
#include <framework/ViewModelBase.h>
#include <gtest/gtest.h>
#include <QAbstractItemModelTester>
#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickWindow>
#include <random>
#include <support/Await.h>

namespace {

class Row : public ViewModelPartBase {
    Q_OBJECT
    PROPERTY(QString, name, setName)

public:
    explicit Row(QString name) : _name(std::move(name)) { }
};

class Screen : public ViewModelBase {
    Q_OBJECT
    Q_PROPERTY(SingleSelectBase* rows READ rows CONSTANT)
    LIST(QString, texts)
    LIST(QString, chosen)
    OBSERVABLE(int, zoom, 1)
    OBJECT_PROPERTY(Row, child, setChild)
    COMMAND_WITH(int, commandZoom, [this](int value) { zoom.set(value); })

public:
    SingleSelectBase* rows() { return selectableRows.get(); }

    std::shared_ptr<DependentCollectionSingleSelect<Screen, Row>> selectableRows =
        createCollectionSingleSelect<Row>(this);
};

// Shows QML code, which can use the property `screen`, in a real window.
class QmlView {
public:
    QmlView(Screen& screen, const char* markup)
    {
        _engine.rootContext()->setContextProperty("screen", &screen);
        QQmlComponent component(&_engine);
        component.setData(QByteArray("import QtQuick\n") + markup, {});
        item.reset(qobject_cast<QQuickItem*>(component.create()));
        if (!item)
            throw Error(component.errorString());
        item->setParentItem(_window.contentItem());
        _window.resize(200, 400);
        _window.show();
    }

    // Returns the texts of the list delegates, from top to bottom.
    QStringList shownRows() const
    {
        QMetaObject::invokeMethod(item.get(), "forceLayout");
        QStringList texts;
        for (int index = 0; index < item->property("count").toInt(); ++index) {
            QQuickItem* row = nullptr;
            QMetaObject::invokeMethod(item.get(), "itemAtIndex", Q_RETURN_ARG(QQuickItem*, row), Q_ARG(int, index));
            texts += row ? row->property("text").toString() : QStringLiteral("?");
        }
        return texts;
    }

private:
    QQmlEngine _engine;
    QQuickWindow _window;

public:
    std::unique_ptr<QQuickItem> item;
};

} // namespace

TEST(Qml, listViewShowsAllKindsOfChanges)
{
    Screen screen;
    auto& texts = screen.texts;
    const QAbstractItemModelTester tester(&texts, QAbstractItemModelTester::FailureReportingMode::Fatal);
    const QmlView view(screen, R"(ListView {
        width: 200; height: 400; model: screen.texts
        delegate: Text { required property var item; text: item; height: 10 }
    })");
    texts.addRange({"a", "b", "c", "d"});
    EXPECT_EQ(view.shownRows(), (QStringList{"a", "b", "c", "d"}));

    std::mt19937 random(1);
    const auto anyIndex = [&] { return static_cast<int>(random() % texts.count()); };
    for (int step = 0; step < 200; ++step) {
        const auto name = QString::number(step);
        switch (texts.count() < 4 ? 0 : random() % 5) {
        case 0:
            texts.insert(anyIndex(), {name, name + "'"});
            break;
        case 1:
            texts.removeRange(anyIndex() / 2, 1 + texts.count() / 2);
            break;
        case 2:
            texts.replace(anyIndex(), name);
            break;
        default:
            texts.move(anyIndex(), anyIndex());
        }
        ASSERT_EQ(view.shownRows(), QStringList(texts.begin(), texts.end())) << "after step " << step;
    }
}

TEST(Qml, selectionStaysOnItsItemWhenAnotherIsRemoved)
{
    Screen screen;
    auto& rows = *screen.selectableRows;
    const QmlView view(screen, R"(ListView {
        width: 200; height: 400; model: screen.rows.items
        currentIndex: screen.rows.selectedIndex.value
        delegate: Text { required property var item; text: item.name + (item.isSelected ? "*" : ""); height: 10 }
        function selectPrevious() { screen.rows.commandSelectPrevious.execute() }
        function selectLast() { screen.rows.selectedItem.value = itemAtIndex(count - 1).item }
    })");
    await(rows.add({makeShared<Row>("a"), makeShared<Row>("b"), makeShared<Row>("c")}));
    rows.selectedIndex.set(2);
    await(rows.removeAt(0));
    EXPECT_EQ(view.shownRows(), (QStringList{"b", "c*"}));
    EXPECT_EQ(view.item->property("currentIndex"), 1);
    QMetaObject::invokeMethod(view.item.get(), "selectPrevious");
    EXPECT_EQ(view.shownRows(), (QStringList{"b*", "c"}));
    EXPECT_EQ(view.item->property("currentIndex"), 0);
    QMetaObject::invokeMethod(view.item.get(), "selectLast");
    EXPECT_EQ(rows.selectedItem.value(), rows.at(1));
}

TEST(Qml, listsCanBeChangedInQmlUnlessReadOnly)
{
    std::vector<QString> reported;
    setFailureHandler([&](const auto& failure, const auto&) { reported.push_back(failureText(failure)); });
    Screen screen;
    screen.texts.addRange({"a", "b", "c", "d", "e"});
    const QmlView view(screen, R"(Item {
        function run(code) { return eval(code) }
    })");
    const auto run = [&](const char* code) {
        QVariant result;
        QMetaObject::invokeMethod(view.item.get(), "run", Q_RETURN_ARG(QVariant, result), Q_ARG(QVariant, code));
        return result;
    };
    struct Case {
        const char* code;
        const char* texts;
        const char* chosen;
    };
    for (const auto& [code, texts, chosen] : {
             Case{"screen.texts.move(0, 3)", "bcdae", ""},
             Case{"screen.texts.insert(1, 'x'); screen.texts.remove('b')", "xcdae", ""},
             Case{"screen.chosen.add('d'); screen.chosen.select(screen.texts, 1, 4)", "xcdae", "dcae"},
             Case{"screen.chosen.deselect(screen.texts, 0, 2)", "xcdae", "ae"},
             Case{"screen.texts.move(0, 9); screen.chosen.select(null, 0, 1)", "xcdae", "ae"},
             Case{"screen.rows.items.add(null); screen.chosen.removeRange(0, 1)", "xcdae", "e"},
         }) {
        run(code);
        EXPECT_EQ(QStringList(screen.texts.begin(), screen.texts.end()).join(""), texts) << code;
        EXPECT_EQ(QStringList(screen.chosen.begin(), screen.chosen.end()).join(""), chosen) << code;
    }
    EXPECT_EQ(run("[screen.chosen.at(0), screen.chosen.at(1), screen.texts.contains('e')].join()"), "e,,true");
    setFailureHandler(nullptr);
    EXPECT_EQ(reported.size(), 3) << "an invalid index, no list, a read-only list";
    EXPECT_EQ(screen.selectableRows->count(), 0);
}

TEST(Qml, exceptionsOfValuesAndCommandsDoNotReachQml)
{
    std::vector<QString> reported;
    setFailureHandler([&](const auto& failure, const auto&) { reported.push_back(failureText(failure)); });
    Screen screen;
    const QmlView view(screen, R"(Item {
        property int zoom: screen.zoom.value
        property string name: screen.child ? screen.child.name : "none"
        property bool canZoom: screen.commandZoom.isEnabled
        function write(value) { screen.zoom.value = value }
        function run(value) { screen.commandZoom.execute(value) }
    })");
    const auto call = [&](const char* function, const QVariant& value) {
        QMetaObject::invokeMethod(view.item.get(), function, Q_ARG(QVariant, value));
        return view.item->property("zoom").toInt();
    };
    EXPECT_EQ(call("write", 2), 2);
    EXPECT_EQ(call("run", "3"), 3);
    EXPECT_EQ(call("run", "x"), 3);
    EXPECT_EQ(call("run", {}), 0);
    {
        const auto subscription = screen.zoom.changed.subscribe([](int, int) { throw Error("listener"); });
        EXPECT_EQ(call("write", 4), 4);
        EXPECT_EQ(call("run", 5), 5);
    }
    screen.commandZoom.setIsEnabled(false);
    EXPECT_FALSE(view.item->property("canZoom").toBool());
    EXPECT_EQ(call("run", 6), 5);

    EXPECT_EQ(view.item->property("name"), "none");
    screen.setChild(makeShared<Row>("child"));
    EXPECT_EQ(view.item->property("name"), "child");
    setFailureHandler(nullptr);
    EXPECT_EQ(reported, (std::vector<QString>{"\"x\" cannot be used as int.", "listener", "listener"}));
}

TEST(Qml, menuItemIsAvailableInQml)
{
    Screen screen;
    const auto entry = std::make_shared<MenuItem>();
    entry->setLabel("Zoom");
    entry->setType(CommandType::ZoomIn);
    entry->setCommand(&screen.commandZoom);
    entry->setCommandParameter(7);
    entry->children.add(std::make_shared<MenuItem>());
    QQmlEngine engine;
    engine.rootContext()->setContextProperty("entry", entry.get());
    QQmlComponent component(&engine);
    component.setData(R"(import QtQml
        QtObject {
            property string text: entry.label + " " + entry.type + " " + entry.mode + " " + entry.children.count
            Component.onCompleted: entry.command.execute(entry.commandParameter)
        })",
        {});
    const std::unique_ptr<QObject> object(component.create());
    ASSERT_TRUE(object) << component.errorString().toStdString();
    EXPECT_EQ(object->property("text"), "Zoom 52 0 1");
    EXPECT_EQ(screen.zoom.value(), 7);
}

#include "QmlTest.moc"
