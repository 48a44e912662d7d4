#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <document/SearchQueries.h>
#include <gtest/gtest.h>
#include <support/FakePage.h>
#include <support/Printing.h>

TEST(PageQuery, findsSizesInEitherOrientation)
{
    const PaperSize a4(PageType::A4);
    const std::vector<std::shared_ptr<IPdfPage>> pages = {
        std::make_shared<FakePage>(PageRotation::None, a4),
        std::make_shared<FakePage>(PageRotation::Clockwise90, a4.rotated()),
        std::make_shared<FakePage>(PageRotation::None, PaperSize(PageType::USLetter)),
        std::make_shared<FakePage>(PageRotation::None, PaperSize(100, 50)),
    };
    std::static_pointer_cast<FakePage>(pages[0])->isMarked = true;

    EXPECT_EQ(PageSearchQuery().run(pages), pages);
    EXPECT_EQ(PageSearchQuery().paperSize(a4).run(pages).size(), 2U);
    EXPECT_EQ(PageSearchQuery().paperSize({7, 7}).run(pages), std::vector{pages[3]})
        << "all custom sizes match each other";
    EXPECT_EQ(PageSearchQuery().paperSize(a4).rotation(PageRotation::Clockwise90).run(pages), std::vector{pages[1]});
    EXPECT_EQ(PageSearchQuery().hasNoAnnotations().hasAnnotations().run(pages), std::vector{pages[0]});
    EXPECT_EQ(
        PageSearchQuery([](const IPdfPage& page) { return page.paperSize().isLandscape(); }).run(pages).size(), 2U);
}

TEST(AnnotationQuery, combinesKinds)
{
    using enum PdfAnnotationType;
    const std::vector<std::shared_ptr<IPdfAnnotation>> annotations = {std::make_shared<DataRectangle>(),
        std::make_shared<DataEllipse>(), std::make_shared<DataTextHighlight>(), std::make_shared<DataNote>()};
    const std::pair<AnnotationSearchQuery, std::vector<PdfAnnotationType>> cases[] = {
        {AnnotationSearchQuery().isAny({Rectangle}).isAny({Note}), {Rectangle, Note}},
        {AnnotationSearchQuery().isWidget().isMarkup(), {Rectangle, Ellipse, TextHighlight, Note}},
        {AnnotationSearchQuery().isMarkup().isWidget(), {}},
        {AnnotationSearchQuery().isNotTextReview().isTextReview(), {TextHighlight}},
        {AnnotationSearchQuery().isMarkup().isNotTextReview(), {Rectangle, Ellipse, Note}},
        {AnnotationSearchQuery().isTextReview().isAny({Rectangle}), {}},
    };
    for (const auto& [query, expected] : cases) {
        std::vector<PdfAnnotationType> found;
        for (const auto& annotation : query.run(annotations))
            found.push_back(annotation->type());
        EXPECT_EQ(found, expected);
    }
}

TEST(AnnotationQuery, findsAnnotationsCompletelyInside)
{
    auto inside = std::make_shared<DataRectangle>();
    inside->setBounds({10, 10, 20, 20});
    auto across = std::make_shared<DataRectangle>();
    across->setBounds({10, 10, 200, 20});
    const std::vector<std::shared_ptr<IPdfAnnotation>> found =
        AnnotationSearchQuery().inside({0, 0, 100, 100}).run({inside, across});
    EXPECT_EQ(found, (std::vector<std::shared_ptr<IPdfAnnotation>>{inside}));
}

TEST(SearchResult, splitsTheTextAroundTheMatch)
{
    DocumentSearchResult hit;
    hit.result = "pen";
    const std::pair<QString, std::array<QString, 3>> cases[] = {
        {"an open pen", {"an o", "pen", " pen"}},
        {"THE PEN", {"", "pen", ""}},
        {"", {"", "pen", ""}},
    };
    for (const auto& [ambient, parts] : cases) {
        hit.ambientContent = ambient;
        EXPECT_EQ(hit.extractResultSet(), parts);
    }
    hit.ambientContent = "an open pen";
    hit.ambientStart = 8;
    EXPECT_EQ(hit.extractResultSet(), (std::array<QString, 3>{"an open ", "pen", ""}));
}
