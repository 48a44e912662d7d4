#include <framework/Errors.h>
#include <gtest/gtest.h>
#include <QJsonObject>
#include <support/Printing.h>

TEST(Color, parsesHexadecimalStrings)
{
    struct {
        const char* text;
        quint32 value;
    } const cases[] = {{"#80FF0000", 0x80FF0000}, {"00ff00", 0xFF00FF00}, {"0xFFFF0000", 0xFFFF0000},
        {"FFF", 0x00000FFF}, {"#00000000FF", 0xFF}};
    for (const auto& [text, value] : cases)
        EXPECT_EQ(ColorComponents::fromHex(text), ColorComponents(value)) << text;
    for (const char* text : {"", "#", "zz", "#GG0000", "#0xFF0000", " FF0000", "1FFFFFFFF"}) {
        EXPECT_THROW(ColorComponents::fromHex(text), Error) << text;
        EXPECT_EQ(ColorComponents::fromHexOrDefault(text, ColorPalette::white), ColorPalette::white) << text;
    }
    EXPECT_EQ(ColorPalette::transparent.hexArgb(), "00000000");
    EXPECT_EQ(ColorPalette::notebookRule.hexRgb(), "ADD8E6");
}

TEST(Color, readsAllJsonFormatsAndWritesNumbers)
{
    const QJsonValue forms[] = {4294901760.0, "#FF0000", "0xFFFF0000", QJsonObject{{"red", 255}, {"alpha", 255}},
        QJsonObject{{"Red", 255}, {"ALPHA", 255}, {"name", "fire"}}};
    for (const QJsonValue& form : forms)
        EXPECT_EQ(ColorComponents::fromJson(form), ColorPalette::red) << form.toVariant().typeName();
    EXPECT_EQ(ColorPalette::red.toJson(), QJsonValue(4294901760.0));

    for (const QJsonValue& form : {QJsonValue("#GG0000"), QJsonValue(), QJsonValue(true)})
        EXPECT_EQ(ColorComponents::fromJson(form).value, 0U);
    EXPECT_TRUE(ColorComponents::fromJson(QJsonObject{{"red", 255}}).isTransparent());
    for (const QJsonValue& form : {QJsonValue(-1), QJsonValue(4294967296.0), QJsonValue(QJsonObject{{"red", 256}})})
        EXPECT_THROW(ColorComponents::fromJson(form), FormatError);
}

TEST(Color, convertsHsvToRgb)
{
    struct {
        double hue, saturation, value;
        ColorComponents color;
    } const cases[] = {
        {0, 1, 1, ColorPalette::red},
        {60, 1, 1, ColorPalette::yellow},
        {120, 1, 1, ColorPalette::green},
        {180, 1, 1, 0xFF00FFFF},
        {-120, 1, 1, ColorPalette::blue},
        {660, 1, 1, 0xFFFF00FF},
        {0, 0, 0.5, 0xFF808080},
        {90, 0.5, 0.8, 0xFF99CC66},
    };
    for (const auto& row : cases)
        EXPECT_EQ(ColorComponents::fromHSV(row.hue, row.saturation, row.value), row.color) << row.hue;
    EXPECT_THROW(ColorComponents::fromHSV(0, 1, 1.1), ArgumentOutOfRangeError);
    EXPECT_THROW(ColorComponents::fromHSV(INFINITY, 1, 1), ArgumentError);
}

TEST(Color, changesOpacityAndInverts)
{
    EXPECT_EQ(ColorPalette::red.withOpacity(0.5), ColorComponents(0x80FF0000));
    EXPECT_EQ(ColorComponents(16, 32, 48, 0).compliment(), ColorComponents(239, 223, 207));
    EXPECT_THROW(ColorComponents(qint64(-1)), ArgumentError);
}
