#include "RadialFixture.h"

#include <radial/protractor/ProtractorStrokeGuide.h>
#include <radial/protractor/RadialDialGuide.h>

namespace {

std::vector<std::pair<double, QString>> labels(const PageCalibration& calibration, double scale)
{
    std::vector<std::pair<double, QString>> labels;
    for (const auto& tick : RadialDialGuide::ticks(1500, calibration, scale))
        if (!tick.label.isEmpty())
            labels.emplace_back(std::round(tick.x * 10) / 10, tick.label);
    return labels;
}

} // namespace

TEST(RadialDialGuide, labelsFollowTheCalibrationOfThePage)
{
    using Labels = std::vector<std::pair<double, QString>>;
    auto metric = labels(PageCalibration(LengthUnit::Millimeters), 1);
    metric.resize(3);
    EXPECT_EQ(metric, (Labels{{0, "0mm"}, {113.4, "40mm"}, {226.8, "80mm"}}));
    EXPECT_EQ(labels(PageCalibration(LengthUnit::Inches), 2).at(1), std::pair(360.0, QString("2.5in")));
    for (const double scale : {0.0, -1.0, std::numeric_limits<double>::infinity(), std::nan("")})
        EXPECT_TRUE(labels(PageCalibration(LengthUnit::Inches), scale).empty());
}

TEST_F(RadialTest, protractorIsOnlyAvailableWithADocument)
{
    const auto protractor = workspace->protractor();
    const auto isShown = [&] { return protractor->isProtactorActive().value(); };
    EXPECT_FALSE(protractor->activateProtractor());
    EXPECT_FALSE(isShown());
    const auto document = open();
    const auto& menu = *workspace->presentation().rotaryDialMenu;
    ASSERT_EQ(menu.entries().at(0).label, "Protractor");

    workspace->presentation().rotaryDialMenu->pick(0);
    EXPECT_TRUE(isShown());
    dial->turned(1);
    EXPECT_NEAR(protractor->protractorAngle.value().degrees(), -1, 1e-9);
    dial->pressed(true);
    dial->pressed(false);
    dial->turned(-1);
    EXPECT_NEAR(protractor->protractorAngle.value().degrees(), -0.9, 1e-9);

    protractor->deactivateProtractor(); // the user hides it with a tap
    workspace->presentation().rotaryDialMenu->pick(0);
    EXPECT_TRUE(isShown());
    dial->contactStarted({10, 20, 110, 120});
    EXPECT_EQ(protractor->protractorBounds.value(), Rectangle2D(10, 20, 110, 120));

    await(context().documents().removeContextDoc(document, true));
    EXPECT_TRUE(waitUntil([&] { return !isShown(); }));
    EXPECT_TRUE(menu.entries().empty());
}
