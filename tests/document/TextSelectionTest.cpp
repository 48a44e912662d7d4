#include "TextFixture.h"

#include <framework/Errors.h>
#include <gtest/gtest.h>

namespace {

using enum TextElementType;

// Selects text in three lines of one paragraph, with the baselines at 90, 75 and 60.
class Selection : public testing::TestWithParam<int> {
protected:
    Selection()
    {
        text.toPage = Matrix2D::createRotation(Angle::fromDegrees(GetParam()), {300, 300});
        text.addLine("one two", 90);
        text.addLine("three four", 75);
        text.addLine("five six", 60);
        root = text.root();
    }

    TextSelectionArgs select(const Line2D& drag, TextElementType mode = Line, TextElementType granularity = Character)
    {
        return root->createSelection(drag.transform(text.toPage), mode, granularity);
    }

    static std::vector<QString> texts(const TextSelectionArgs& selection)
    {
        std::vector<QString> result;
        for (const auto& element : selection.elements())
            result.push_back(element->toString());
        return result;
    }

    TextFixture text;
    std::shared_ptr<const DocumentTextElement> root;
};

using Texts = std::vector<QString>;

} // namespace

INSTANTIATE_TEST_SUITE_P(TextRotatedBy, Selection, testing::Values(0, 90, 180, 270, 30));

TEST_P(Selection, takesTheSameTextInBothDirections)
{
    const Line2D drag(41, 95, 39, 65); // from before "two" into the gap after "five"
    const auto forward = select(drag);
    EXPECT_EQ(texts(forward), (Texts{"two", "three four", "five"}));
    EXPECT_EQ(forward.elements()[1]->parent(), root->children()[0]->children()[0])
        << "whole lines are nodes of the tree";

    const auto backward = select(drag.reverse());
    EXPECT_EQ(texts(backward), texts(forward));
    EXPECT_EQ(backward.correctedLine(), forward.correctedLine().reverse());
    const Point2D start = forward.correctedLine().point1.transform(text.toPage.inverse());
    EXPECT_TRUE(start.equalTo({40.1, 95}, 1e-6)) << "the handle stands before the first letter";
}

TEST_P(Selection, cutsAtTheMiddleOfLettersOrWords)
{
    struct Case {
        Line2D drag;
        TextElementType granularity;
        Texts texts;
    };
    const Case cases[] = {
        {{4, 95, 26, 95}, Character, {"one"}}, {{6, 95, 26, 95}, Character, {"ne"}},
        {{4, 95, 24, 95}, Character, {"on"}}, {{26, 95, 4, 95}, Character, {"one"}},
        {{10, 95, 60, 95}, Word, {"one two"}}, {{20, 95, 60, 95}, Word, {" two"}},
        {{-50, 130, 300, 40}, Character, {"one two", "three four", "five six"}}, // starts and ends outside of the text
    };
    for (const Case& c : cases)
        EXPECT_EQ(texts(select(c.drag, Line, c.granularity)), c.texts) << c.drag.toString().toStdString();
}

TEST_P(Selection, takesTheWordUnderATap)
{
    const Line2D tap = Line2D(45, 80, 45, 80).transform(text.toPage);
    const auto selection = root->selectSingle(tap, Word);
    EXPECT_EQ(texts(selection), (Texts{"three"}));
    EXPECT_TRUE(selection.bounds().equals(Rectangle2D(0, 75, 50, 85).transform(text.toPage).bounds(), 1e-6)
        || GetParam() == 30);
}

TEST(SelectedWord, excludesPunctuation)
{
    const std::pair<const char*, const char*> words[] = {{"words,", "words"}, {"(“café”).", "café"},
        {"well-known", "well-known"}, {"C++", "C++"}, {"...", "..."}, {"「言語。文字」", "言語"}};
    for (const auto& [written, meant] : words) {
        TextFixture text;
        text.addLine(QString::fromUtf8(written), 90);
        EXPECT_EQ(text.root()->selectSingle({15, 95, 15, 95}, Word).toString(), QString::fromUtf8(meant));
    }
}

TEST_P(Selection, staysOnItsLineWhereLinesOverlap)
{
    TextFixture tight;
    tight.toPage = text.toPage;
    for (const double y : {90, 82, 74})
        tight.addLine("ab cd", y);
    const auto page = tight.root();
    const auto& line = page->children()[0]->children()[0]->children()[1];
    const Line2D carets(line->caretStart(), line->caretEnd());
    for (const Line2D& drag : {carets, carets.reverse()}) {
        const auto selection = page->createSelection(drag, Line, Character);
        ASSERT_EQ(selection.elements().size(), 1);
        EXPECT_EQ(selection.elements().front()->quad(), line->quad());
    }
}

TEST_P(Selection, takesTheTextUnderBothEndsWhereCellsOverlap)
{
    TextFixture form;
    form.toPage = text.toPage;
    form.addLine("a cell", 85, 0, 0, 20);
    form.addLine("the title", 90, 1, 0);
    const auto selection = form.root()->createSelection(Line2D(41, 94, 89, 94).transform(form.toPage), Line, Character);
    EXPECT_EQ(texts(selection), (Texts{"title"}));
}

TEST_P(Selection, joinsLinesWithSpaces)
{
    const auto selection = select({-10, 95, 500, 80});
    EXPECT_EQ(selection.toString(), u"one two three four");
    EXPECT_EQ(selection.createGeometry().figures.size(), 2U);
}

TEST(CopiedText, breaksWhereParagraphsEnd)
{
    TextFixture text;
    text.addLine("we saw an al-", 90);
    text.addLine("ternative way", 78);
    text.addLine("to go", 66);
    text.addLine("The next", 54, 0, 1);
    text.addLine("one", 42, 0, 1);
    const auto selection = text.root()->createSelection({35, 95, 15, 47}, Line, Character);
    EXPECT_EQ(selection.toString(), u"saw an alternative way to go\nThe next on");
}

TEST(CopiedText, joinsLinesDependingOnHyphenAndScript)
{
    const struct {
        const char* line;
        const char* next;
        const char* copied;
    } cases[] = {
        {"al-", "so", "also"},
        {"Weber-", "Lorenz", "Weber-Lorenz"},
        {"EU-", "Beamte", "EU-Beamte"},
        {"non-", "EU", "non-EU"},
        {"COVID-", "19", "COVID-19"},
        {"Ein-", "und Ausfuhr", "Ein- und Ausfuhr"},
        {"Lig-", "and binding", "Ligand binding"},
        {"Bolig-", "og Planstyrelsen", "Bolig- og Planstyrelsen"},
        {"two-", "or three-dimensional", "two- or three-dimensional"},
        {"col-", "or of light", "color of light"},
        {"state-", "of-the-art", "state-of-the-art"},
        {"up-to-", "date", "up-to-date"},
        {"semble-", "t-il", "semble-t-il"},
        {"c'est-", "à-dire", "c'est-à-dire"},
        {"see https://example.org/free-", "culture", "see https://example.org/free-culture"},
        {"Mc-", "Carthy", "McCarthy"},
        {"INTERNA-", "TIONAL", "INTERNATIONAL"},
        {"pages 34-", "35", "pages 34-35"},
        {"34\u2013", "35", "34\u201335"},
        {"so -", "or not", "so - or not"},
        {"日本", "語ー", "日本語ー"},
        {"ภาษา", "ไทย", "ภาษาไทย"},
        {"한국", "어", "한국 어"},
    };
    for (const auto& row : cases) {
        TextFixture text;
        text.addLine(row.line, 90);
        text.addLine(row.next, 78);
        EXPECT_EQ(text.root()->toString(), QString::fromUtf8(row.copied));
    }
}

TEST(SelectionOfNothing, isEmptyAndKeepsItsLine)
{
    const auto root = TextFixture().root();
    const auto selection = root->createSelection({1, 2, 3, 4}, Line, Character);
    EXPECT_TRUE(selection.isEmpty());
    EXPECT_EQ(selection.correctedLine(), Line2D(1, 2, 3, 4));
    EXPECT_EQ(selection.toString(), QString());
}

TEST(SelectionOfWords, cannotBeCutAtLines)
{
    TextFixture text;
    for (const double y : {90, 75, 60})
        text.addLine("word", y);
    const auto root = text.root();
    EXPECT_THROW(root->createSelection({5, 95, 5, 65}, Word, Line), ArgumentError);
}
