#include <framework/SafeName.h>
#include <gtest/gtest.h>

TEST(SafeFileName, resultIsNeitherAPathNorHidden)
{
    const std::pair<QString, QString> cases[] = {
        {"Report.pdf", "Report.pdf"},
        {"../../etc/passwd", "_.._etc_passwd"},
        {"..", "Document"},
        {" . ", "Document"},
        {".hidden", "hidden"},
        {"C:\\a\nb", "C__a b"},
        {QString::fromLatin1("a\0b", 3), "a b"},
        {"Größe 12° — “x”.pdf", "Größe 12° — “x”.pdf"},
    };
    for (const auto& [text, name] : cases)
        EXPECT_EQ(safeFileName(text), name) << text.toStdString();
}

TEST(SafeFileName, longNameIsShortenedBeforeItsExtension)
{
    const auto name = safeFileName(QString("😀").repeated(100) + ".pdf");
    EXPECT_TRUE(name.endsWith("😀.pdf"));
    EXPECT_LE(name.toUtf8().size(), 200);
    EXPECT_EQ(QString::fromUtf8(name.toUtf8()), name);
}
