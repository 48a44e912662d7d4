#include "ViewFixture.h"

#include <context/settings/ISettings.h>
#include <context/tools/ITools.h>
#include <QRegularExpression>

namespace {

class QmlTest : public ViewTest { };

} // namespace

TEST_F(QmlTest, qmlReadsAndWritesToolProperties)
{
    const auto tool = Tool::createNew(ToolType::Pen1, 0.5, 12, 0x80102030);
    show(R"(Item {
        required property Tool tool
        property bool isPen: tool.type === ToolType.Pen1
        property string thickness: tool.thickness.value
        property color ink: tool.color.value
        property double red: tool.color.value.r
        function paint(color, thickness) { tool.color.value = color; tool.thickness.value = thickness }
    })",
        {{"tool", QVariant::fromValue(tool.get())}});
    EXPECT_EQ(view().property("isPen"), true);
    EXPECT_EQ(view().property("thickness"), "12");
    EXPECT_EQ(view().property("ink").value<QColor>(), QColor(0x10, 0x20, 0x30, 0x80));
    EXPECT_FLOAT_EQ(view().property("red").toFloat(), 0x10 / 255.0F);

    const auto paint = [&](const QVariant& color, const QVariant& thickness) {
        QMetaObject::invokeMethod(&view(), "paint", Q_ARG(QVariant, color), Q_ARG(QVariant, thickness));
    };
    paint(QColor(1, 2, 3, 4), 1.5);
    EXPECT_EQ(tool->color.value(), ColorComponents(0x04010203));
    EXPECT_EQ(tool->thickness.value(), 1.5F);
    paint("teal", "2");
    EXPECT_EQ(tool->color.value(), ColorComponents(0xFF008080));
    EXPECT_EQ(tool->thickness.value(), 2);

    std::vector<QString> refused;
    setFailureHandler([&](const auto& failure, const auto&) { refused.push_back(failureText(failure)); });
    paint("no colour", -1);
    setFailureHandler(nullptr);
    EXPECT_EQ(refused.size(), 2);
    EXPECT_EQ(tool->color.value(), ColorComponents(0xFF008080));
    EXPECT_EQ(tool->thickness.value(), 2);
    hide();
}

TEST_F(QmlTest, settingSwitchShowsAndChangesItsSetting)
{
    auto& isMetric = start().settings().isMetric;
    show("SettingSwitch { }", {{"setting", QVariant::fromValue<ObservableBase*>(&isMetric)}});
    press(view());
    EXPECT_TRUE(isMetric.value());
    isMetric.set(false);
    EXPECT_FALSE(view().property("checked").toBool());
    hide();
}

TEST_F(QmlTest, qmllintFindsMisspelledNames)
{
    write("cache/View.qml", R"(
import QtQuick
import Quillmark.Presentation

Item {
    id: view
    required property Tool item
    required property MenuEntry entry
    property bool isPen: item.type === ToolType.Pann
    property double thickness: item.thicknes.value
    property color ink: view.item.color.valeu
    property bool canRun: entry.command.isEnable
    property bool isMarker: item.type === ToolType.Pen2
    property int paper: PageType.A4
}
)");
    QProcess linter;
    linter.setProcessChannelMode(QProcess::MergedChannels);
    linter.start(LINTER, {"-I", MARKUP_MODULES, path("cache/View.qml")});
    ASSERT_TRUE(linter.waitForFinished());
    QStringList found;
    for (auto match = QRegularExpression("Warning: .*\"(\\w+)\" not found").globalMatch(linter.readAll());
        match.hasNext();)
        found += match.next().captured(1);
    EXPECT_EQ(found, (QStringList{"Pann", "thicknes", "valeu", "isEnable"}));
}
