#include <document/AnnotEditArgs.h>
#include <document/DataMeasure.h>
#include <document/DataShapes.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <document/DataViewport.h>
#include <document/SearchQueries.h>
#include <engine/PDFDraw.h>
#include <QImage>
#include <support/ContextFixture.h>

namespace {

class AnnotationEditTest : public ContextTest {
protected:
    using Annotation = std::shared_ptr<IPdfAnnotation>;
    using Record = std::shared_ptr<DataMarkupBase>;

    static std::vector<Annotation> annotations(ContextDoc& doc, quint32 page)
    {
        return doc.getPage(page)->searchAnnotations(AnnotationSearchQuery());
    }

    // Everything that a user sees in the document: the annotations of each page, and how the pages look.
    struct State {
        std::vector<std::string> annotations;
        std::vector<QImage> pictures;
    };
    State stateOf(ContextDoc& doc) const
    {
        State state;
        for (quint32 page = 1; page <= doc.pageCount.value(); ++page)
            for (const auto& annotation : annotations(doc, page))
                state.annotations.push_back(QStringLiteral("%1: %2 %3 '%4' %5")
                        .arg(page)
                        .arg(int(annotation->type()))
                        .arg(annotation->id(), annotation->contents())
                        .arg(annotation->bounds().toString(1))
                        .toStdString());
        await(doc.saveScratch());
        const auto file = rudu::PDFDoc::open(doc.scratch()->scratchFile()->path());
        for (int page = 1; page <= file->pageCount(); ++page)
            state.pictures.push_back(QImage::fromData(rudu::PDFDraw().toPng(file->page(page), 200, 200)));
        return state;
    }
    // Ignores the edges of lines, because a transformation and its inverse may shift them invisibly.
    static bool looksLike(const State& one, const State& other)
    {
        const auto isAlike = [](const QImage& a, const QImage& b) {
            for (int y = 0; y < a.height(); ++y)
                for (int x = 0; x < a.width(); ++x) {
                    const QColor before = a.pixelColor(x, y);
                    const QColor after = b.pixelColor(x, y);
                    if (std::abs(before.red() - after.red()) + std::abs(before.green() - after.green())
                            + std::abs(before.blue() - after.blue())
                        > 60)
                        return false;
                }
            return a.size() == b.size();
        };
        return std::ranges::equal(one.pictures, other.pictures, isAlike);
    }
    void expectState(ContextDoc& doc, const State& expected) const
    {
        const State state = stateOf(doc);
        EXPECT_EQ(state.annotations, expected.annotations);
        EXPECT_TRUE(looksLike(state, expected));
    }

    // Creates one annotation of each type, without overlaps.
    static std::vector<Record> markups(const std::shared_ptr<IPdfPage>& page)
    {
        const auto red = ColorComponents(0xFFFF0000);
        const auto note = std::make_shared<DataNote>();
        note->setPage(page);
        note->setBounds({80, 10, 98, 28});
        const auto ink = std::make_shared<DataPath>();
        ink->setPage(page);
        ink->setBounds({10, 40, 40, 60});
        ink->setStrokeColor(red);
        ink->setStrokeThickness(2);
        ink->setInkPaths(PathGeometry2D(PathFigure2D::createPolygon(Polygon2D({{12, 42}, {25, 58}, {38, 42}}), false)));
        ink->setAppearance(DataAppearance::from(*ink));
        const auto highlight = std::make_shared<DataTextHighlight>();
        highlight->setPage(page);
        highlight->setBounds({50, 40, 90, 50});
        highlight->setColor(ColorComponents(0xFFFFFF00));
        highlight->setRegions({{{50, 40}, {90, 40}, {90, 50}, {50, 50}}});
        return {
            DataRectangle::createNew(page, {10, 10, 30, 30}, 2, red, 0),
            DataLine::createNew(page, Line2D({40, 10}, {70, 30}), LineEndStyle::None, LineEndStyle::None, 2, red, 0),
            DataPolygon::createNew(page, Polygon2D({{10, 70}, {40, 70}, {25, 90}}), 2, red, 0),
            DataFreeText::createNew(page, "Before", {50, 60, 95, 80}, 10, red),
            note,
            ink,
            highlight,
        };
    }
};

// Each row changes one annotation. Types that do not support the change are skipped.
TEST_F(AnnotationEditTest, everyEditIsUndoneAndRedoneExactly)
{
    struct Edit {
        const char* name;
        std::function<Task<>(ContextDoc&, const Annotation&)> apply;
    };
    const Edit edits[] = {
        {"comment",
            [](ContextDoc& doc, const Annotation& item) { return doc.updateAnnotationContents(item, "After"); }},
        {"transform",
            [](ContextDoc& doc, const Annotation& item) {
                if (item->type() == PdfAnnotationType::TextHighlight)
                    return completedTask();
                return doc.transformElements({item}, Matrix2D::createTranslation({3, 100}));
            }},
        {"move with another one",
            [](ContextDoc& doc, const Annotation& item) {
                return doc.moveElements({item, annotations(doc, 1)[item->index() > 0 ? 0 : 3]}, 2, {5, 50});
            }},
        {"bring to the top with another one",
            [](ContextDoc& doc, const Annotation& item) {
                return doc.moveElements({item, annotations(doc, 1)[item->index() > 0 ? 0 : 3]}, 1, {5, 50});
            }},
        {"restyle twice",
            [](ContextDoc& doc, const Annotation& item) {
                const auto rectangle = std::dynamic_pointer_cast<IPdfRectangle>(item);
                if (!rectangle)
                    return completedTask();
                const auto thick = createEditArgs(*rectangle);
                const auto thicker = createEditArgs(*rectangle);
                thick->thickness = 4;
                thicker->thickness = 6;
                return doc.editAnnots({thick, thicker});
            }},
        {"drag points",
            [](ContextDoc& doc, const Annotation& item) {
                if (const auto line = std::dynamic_pointer_cast<IPdfLine>(item))
                    return doc.modifyShape(line, Line2D({40, 110}, {70, 130}));
                if (const auto polygon = std::dynamic_pointer_cast<IPdfPolygon>(item))
                    return doc.modifyShape(polygon, Polygon2D({{10, 170}, {40, 170}, {25, 190}}));
                return completedTask();
            }},
        {"clear the page",
            [](ContextDoc& doc, const Annotation& item) {
                return item->index() == 0 ? doc.clearAnnotations(1) : completedTask();
            }},
        {"delete", [](ContextDoc& doc, const Annotation& item) { return doc.deleteElements({item}); }},
    };
    const auto doc = openNew(2);
    const auto added = await(doc->addAnnotations(markups(doc->getPage(1))));
    ASSERT_EQ(added.size(), 7u);
    EXPECT_EQ(added.front()->author(), "Ann");
    const auto before = stateOf(*doc);
    for (const auto& annotation : added)
        for (const auto& [name, apply] : edits) {
            SCOPED_TRACE(std::string(name) + ", kind " + std::to_string(int(annotation->type())));
            await(apply(*doc, annotation));
            if (doc->changeCount.value() == 1)
                continue;
            const auto after = stateOf(*doc);
            EXPECT_FALSE(after.annotations == before.annotations && looksLike(after, before));
            await(doc->undo());
            expectState(*doc, before);
            await(doc->redo());
            expectState(*doc, after);
            await(doc->undo());
        }
    await(doc->undo());
    EXPECT_TRUE(annotations(*doc, 1).empty());
}

TEST_F(AnnotationEditTest, undoOfMoveRestoresScaleOfMeasurement)
{
    const auto doc = openNew(2);
    for (int i = 0; i < 2; ++i)
        await(turn(*doc, 2)); // rotates page 2 by 180°, so that the label of a line that moves there must be rotated
    const auto scale = [](double feet) {
        return DataMeasure::createNew(1, LengthUnit::Inches, feet, LengthUnit::Feet, 2);
    };
    for (const quint32 page : {1, 2}) {
        const auto region = DataViewport::createFrom(doc->getPage(page), false);
        region->setMeasurement(scale(page));
        await(doc->calibratePages({region}));
    }
    const auto line = await(doc->addAnnotation(DataLine::createNew(doc->getPage(1), Line2D({10, 10}, {82, 10}),
        LineEndStyle::None, LineEndStyle::None, 2, ColorComponents(0xFFFF0000), 0, scale(5))));
    const auto before = stateOf(*doc);
    await(doc->moveElements({line}, 2, {95, 150}));
    EXPECT_EQ(line->contents(), QStringLiteral("2.00ft"));
    await(doc->undo());
    EXPECT_EQ(line->contents(), QStringLiteral("5.00ft"));
    expectState(*doc, before);
}

TEST_F(AnnotationEditTest, detailKeepsItsOwnScale)
{
    const auto doc = openNew(1);
    const auto page = doc->getPage(1);
    const auto calibrate = [&](const Rectangle2D& bounds, double feet) {
        const auto region = DataViewport::createFrom(page, false);
        region->setBounds(bounds);
        region->setMeasurement(DataMeasure::createNew(1, LengthUnit::Inches, feet, LengthUnit::Feet, 2));
        await(doc->calibratePages({region}));
    };
    const auto addLine = [&](double y) {
        return await(doc->addAnnotation(
            DataLine::createNew(page, Line2D({10, y}, {82, y}), LineEndStyle::None, LineEndStyle::None, 2,
                ColorComponents(0xFFFF0000), 0, DataViewport::createFrom(page, false)->measurement())));
    };
    const auto inside = addLine(20);
    const auto outside = addLine(120);
    const Rectangle2D detail(0, 0, 100, 60);
    calibrate(detail, 5);
    calibrate(page->bounds(), 1);
    EXPECT_EQ(inside->contents(), QStringLiteral("5.00ft"));
    EXPECT_EQ(outside->contents(), QStringLiteral("1.00ft"));
    calibrate(detail, 7);
    EXPECT_EQ(inside->contents(), QStringLiteral("7.00ft"));
    EXPECT_EQ(outside->contents(), QStringLiteral("1.00ft"));

    const auto before = stateOf(*doc);
    const auto line = std::dynamic_pointer_cast<IPdfLine>(inside);
    for (const bool isByPoints : {false, true}) {
        await(isByPoints ? doc->modifyShape(line, Line2D({10, 90}, {82, 90}))
                         : doc->transformElements({inside}, Matrix2D::createTranslation({0, 70})));
        EXPECT_EQ(inside->contents(), QStringLiteral("1.00ft")) << isByPoints;
        await(doc->undo());
        EXPECT_EQ(inside->contents(), QStringLiteral("7.00ft")) << isByPoints;
        expectState(*doc, before);
    }
}

// Other annotations of the page are deleted between cutting and pasting.
TEST_F(AnnotationEditTest, undoOfPasteRestoresZOrder)
{
    const auto doc = openNew(2);
    const auto added = await(doc->addAnnotations(markups(doc->getPage(1))));
    const auto before = stateOf(*doc);
    await(doc->deleteElements({added[5], added[6]}));
    await(doc->deleteElements({added[0], added[1]}));
    std::vector<std::shared_ptr<DataPageElementBase>> copies;
    for (const auto& annotation : {added[5], added[6]}) {
        copies.push_back(DataPageElementBase::createCopy(annotation, true));
        copies.back()->setPage(doc->getPage(2));
    }
    await(doc->pasteElements(copies));
    const auto pasted = stateOf(*doc);
    EXPECT_EQ(annotations(*doc, 2), (std::vector<Annotation>{added[5], added[6]}));
    for (int step = 0; step < 3; ++step)
        await(doc->undo());
    expectState(*doc, before);
    for (int step = 0; step < 3; ++step)
        await(doc->redo());
    expectState(*doc, pasted);
}

TEST_F(AnnotationEditTest, moveToMissingPageIsIgnored)
{
    const auto doc = openNew(1);
    const auto rectangle = await(doc->addAnnotation(markups(doc->getPage(1)).front()));
    const auto before = stateOf(*doc);
    await(doc->moveElements({rectangle}, 2, {5, 50}));
    expectState(*doc, before);
    await(doc->undo());
    expectState(*doc, before);
}

TEST_F(AnnotationEditTest, redoOfNewPageRestoresItsAnnotations)
{
    const auto doc = openNew(1);
    await(doc->createPages(PagesAddArgs(1, 1, PaperSize(Dimensions(200, 200)), ColorComponents(0xFFFFFFFF))));
    await(doc->addAnnotations(markups(doc->getPage(1))));
    await(doc->duplicatePages(PagesDuplicateArgs({1}, 2)));
    await(doc->updateAnnotationContents(annotations(*doc, 2).front(), "Copy"));
    const auto drawn = stateOf(*doc);
    for (int step = 0; step < 4; ++step)
        await(doc->undo());
    EXPECT_EQ(doc->pageCount.value(), 1u);
    for (int step = 0; step < 4; ++step)
        await(doc->redo());
    expectState(*doc, drawn);
}

TEST_F(AnnotationEditTest, flatteningClearsHistory)
{
    const auto doc = openNew(1);
    await(doc->addAnnotations(markups(doc->getPage(1))));
    const auto drawn = stateOf(*doc);
    await(doc->flattenAnnotations(false));
    EXPECT_EQ(annotations(*doc, 1).size(), 1u) << "notes stay";
    EXPECT_TRUE(looksLike(stateOf(*doc), drawn));
    await(doc->undo());
    EXPECT_EQ(annotations(*doc, 1).size(), 1u);
    EXPECT_EQ(doc->changeCount.value(), 2u);
}

TEST_F(AnnotationEditTest, importCountsAsChangeAndKeepsHistory)
{
    const auto doc = openNew(1);
    await(doc->addAnnotations(markups(doc->getPage(1))));
    const auto xfdf = doc->exportXfdf("a.pdf");
    await(doc->undo());
    await(turn(*doc));
    await(doc->importXfdf(xfdf.toUtf8()));
    EXPECT_EQ(annotations(*doc, 1).size(), 7u);
    EXPECT_EQ(doc->changeCount.value(), 2u);
    await(doc->undo());
    EXPECT_EQ(turns(*doc), 0);
    EXPECT_EQ(annotations(*doc, 1).size(), 7u);
}

TEST_F(AnnotationEditTest, zOrderOfStrokesFollowsDrawingOrder)
{
    const auto doc = openNew(1);
    const auto records = markups(doc->getPage(1));
    const auto slowly = [record = records[1]] {
        QThread::msleep(20);
        return record;
    };
    const auto first = doc->addAnnotation(DataEditor::MakeAnnotation(slowly));
    const auto second = doc->addAnnotation(records[0]);
    await(second);
    EXPECT_EQ(await(first)->index(), 0);
    EXPECT_EQ(await(second)->index(), 1);
}

} // namespace
