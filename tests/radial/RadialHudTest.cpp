#include "RadialFixture.h"

#include <radial/hud/RadialHudCode.h>

namespace {

using enum ToolType;

class RadialHudTest : public RadialTest {
protected:
    RadialHudTest()
    {
        open();
        hud.setViewModel(workspace.get());
        hud.setDocument(workspace->documentVM().get());
    }

    std::vector<QString> entries() const
    {
        std::vector<QString> labels;
        for (const auto& entry : workspace->presentation().rotaryDialMenu->entries())
            labels.push_back(entry.label);
        return labels;
    }
    void pick(const QString& label)
    {
        const auto known = entries();
        workspace->presentation().rotaryDialMenu->pick(
            static_cast<int>(std::ranges::find(known, label) - known.begin()));
    }

    RadialHudCode hud;
};

} // namespace

TEST_F(RadialHudTest, dialStepChangesTheCurrentTool)
{
    struct Case {
        ToolType tool;
        const char* entry;
        float before;
        int steps;
        float after;
        const char* text;
    };
    for (const auto& [type, entry, before, steps, after, text] :
        std::vector<Case>{{Pen1, "Thickness", 0.1F, 1, 0.5F, ".5 pts"}, {Pen1, "Thickness", 2.3F, 1, 3, "3.0 pts"},
            {Pen1, "Thickness", 19.8F, 1, 20, "20.0 pts"}, {Pen1, "Thickness", 0.1F, -1, 0.1F, ".1 pts"},
            {TextInsert, "Thickness", 36, 1, 36.5F, "36.5 pts"}, {Pen1, "Opacity", 0.62F, 1, 0.65F, "65%"},
            {Pen1, "Opacity", 0.65F, -1, 0.6F, "60%"}, {Pen1, "Opacity", 0.6F, -1, 0.55F, "55%"},
            {Pen1, "Opacity", 0.05F, -1, 0.05F, "5%"}}) {
        SCOPED_TRACE(std::to_string(before) + " by " + std::to_string(steps));
        const auto tool = context().tools().selectTool(type);
        const bool isOpacity = QString(entry) == u"Opacity";
        pick(entry);
        if (isOpacity)
            tool->opacity.set(before);
        else
            tool->thickness.set(before);
        dial->turned(steps);
        EXPECT_FLOAT_EQ(isOpacity ? float(tool->opacity.value()) : float(tool->thickness.value()), after);
        EXPECT_EQ(hud.text(), text);
    }
}

TEST_F(RadialHudTest, patternsDoNotWrapAround)
{
    auto& document = *workspace->documentVM();
    int shown = 0;
    QObject::connect(&hud, &RadialHudCode::valueChanged, &hud, [&] { ++shown; });
    pick("Grid Overlay");
    EXPECT_EQ(shown, 0);
    dial->turned(-1);
    EXPECT_EQ(document.selectedOverlayMode(), PageOverlayMode::None);
    EXPECT_EQ(shown, 1);
    dial->turned(2); // changes the pattern only by one, although several steps are reported at once
    EXPECT_EQ(document.selectedOverlayMode(), PageOverlayMode::Notebook);

    document.setSelectedOverlayMode(IMain::pageGridModes().back());
    dial->turned(1);
    EXPECT_EQ(document.selectedOverlayMode(), IMain::pageGridModes().back());
    EXPECT_EQ(hud.selectedMode(), IMain::pageGridModes().size() - 1);
}

TEST_F(RadialHudTest, dialOffersThePropertiesOfTheTool)
{
    context().tools().selectTool(TextUnderline);
    EXPECT_THAT(entries(), testing::Contains(QString("Opacity")));
    context().tools().selectTool(Pen2);
    EXPECT_EQ(hud.selectedItem(), HudItem::Thickness);
    const auto pan = context().tools().selectTool(Pan); // this tool has no property that the dial could change
    const float before = pan->thickness.value();
    dial->turned(1);
    EXPECT_EQ(pan->thickness.value(), before);
    EXPECT_EQ(hud.text(), "");
    EXPECT_THAT(entries(), testing::IsSupersetOf({QString("Thickness"), QString("Opacity"), QString("Grid Overlay")}));
    hud.setDocument(nullptr);
    EXPECT_THAT(entries(), testing::ElementsAre(QString("Protractor")));
}
