#include "TextFixture.h"

#include <framework/Errors.h>
#include <gtest/gtest.h>

namespace {

// Describes the tree: "2+1" means two lines in the first paragraph and one in the second. Flows are separated by a
// space.
QString shapeOf(const DocumentTextElement& root)
{
    QStringList flows;
    for (const auto& flow : root.children()) {
        QStringList paragraphs;
        for (const auto& paragraph : flow->children())
            paragraphs << QString::number(paragraph->children().size());
        flows << paragraphs.join(u'+');
    }
    return flows.join(u' ');
}

} // namespace

TEST(TextTree, groupsLinesByTheirIdsAndByTheGapsBetweenThem)
{
    struct Line {
        int flowId;
        int paragraphId;
        double y;
    };
    struct Case {
        std::vector<Line> lines;
        QString shape;
    };
    const Case cases[] = {
        {{}, ""}, {{{0, 0, 90}, {0, 1, 75}, {1, 1, 60}}, "1+1 1"},
        {{{0, 0, 90}, {1, 0, 75}, {0, 0, 60}}, "1 1 1"}, // a flow that continues after another one counts as a new flow
        {{{0, 0, 90}, {0, 0, 75}, {0, 0, 40}}, "2+1"}, {{{0, 0, 90}, {0, 0, 55}, {0, 0, 40}, {0, 0, 5}}, "1+2+1"},
        {{{0, 0, 90}, {0, 0, 60}}, "2"}, // gap of exactly two lines
    };
    for (const Case& c : cases) {
        TextFixture text;
        for (const Line& line : c.lines)
            text.addLine("word", line.y, line.flowId, line.paragraphId);
        EXPECT_EQ(shapeOf(*text.root()), c.shape);
    }
}

TEST(TextTree, joinsLinesAndExpandsLigatures)
{
    TextFixture text;
    text.addLine(QStringLiteral("A good bor-"), 90);
    text.addLine(QStringLiteral("der o\uFB03ce"), 78);
    text.addLine(QStringLiteral("is \U0001F600 open"), 66);
    text.addLine(QStringLiteral("Next"), 54, 0, 1);
    text.addLine(QStringLiteral("Other"), 42, 1, 0);
    EXPECT_EQ(text.root()->toString(), QStringLiteral("A good border office is \U0001F600 open\nNext\n\nOther"));
}

TEST(TextTree, findsElementsAtAPointAndNearIt)
{
    TextFixture text;
    text.addLine("ab cd", 90);
    text.addLine("ef", 70);
    const auto root = text.root();

    EXPECT_EQ(root->findElementAt({35, 95}, TextElementType::Word)->toString(), u"cd");
    EXPECT_EQ(root->findElementAt({25, 95}, TextElementType::Word)->toString(), u" ");
    EXPECT_EQ(root->findElementAt({35, 60}, TextElementType::Word), nullptr);
    EXPECT_EQ(root->findElementAt({900, 900}, TextElementType::Page), root);

    EXPECT_EQ(root->findNearestElement({900, 92}, TextElementType::Character)->toString(), u"d");
    EXPECT_EQ(root->findNearestElement({5, 84.8}, TextElementType::Character)->toString(), u"a");
    EXPECT_EQ(root->findNearestElement({5, 84.8}, TextElementType::Line)->toString(), u"ab cd")
        << "the first one of two that are about equally near";
    EXPECT_EQ(root->findNearestElement({5, 83}, TextElementType::Character)->toString(), u"e");
}

TEST(TextTree, findsTheLineBesideAPointInTheMargin)
{
    TextFixture text;
    text.addLine("a long line", 70);
    text.addLine("ab", 50);
    text.addLine("beside", 50, 0, 0, 300);
    text.addLine("cd", 30, 0, 0, 40);
    text.addLine("goes on, and on as far as the other margin", 18);
    text.addLine("end", 6);
    text.addLine("other column", 50, 1, 0, 125);
    const auto root = text.root();
    const std::pair<Point2D, const char*> cases[] = {
        {{0, 35}, "cd"}, {{75, 55}, "ab"}, {{120, 55}, "other column"}, {{290, 55}, "beside"}, {{425, 13}, "end"}};
    for (const auto& [point, line] : cases)
        EXPECT_EQ(root->findNearestElement(point, TextElementType::Line)->toString(), line);
}

TEST(TextTree, refusesWordsInsideWords)
{
    PageTextLayoutBuilder builder(std::make_shared<FakePage>());
    builder.beginLine(0, 0);
    builder.beginWord();
    EXPECT_THROW(builder.beginWord(), InvalidOperationError);
    EXPECT_THROW(builder.commitLine(), InvalidOperationError);
    EXPECT_THROW(builder.extractRoot(), InvalidOperationError);
}
