#include "AnnotationFixture.h"

#include <document/AnnotEditArgs.h>
#include <document/DataMeasure.h>
#include <document/DataViewport.h>
#include <document/DocumentExtensions.h>
#include <document/ElementChangeArgs.h>
#include <document/PageStructureArgs.h>
#include <engine/ElementReader.h>
#include <numbers>
#include <pdf/PdfRuduAppearance.h>
#include <pdf/RuduExtensions.h>
#include <QBuffer>
#include <QImage>
#include <QRegularExpression>
#include <random>
#include <support/Poppler.h>

namespace {

using Elements = PdfRuduDocument::Elements;

class ElementOperationsTest : public AnnotationTest {
protected:
    // Executes the edit, and returns the events that it raises. For example, "Add2x3" means that three elements were
    // added to page 2, and "doc" stands for `docModified`.
    std::vector<std::string> announced(const std::function<void()>& edit)
    {
        std::vector<std::string> events;
        const auto note = [&](const std::shared_ptr<IPdfPage>& page, const ElementChangeArgs& args) {
            static constexpr const char* names[] = {"Add", "Remove", "Update", "Flatten"};
            events.push_back(names[int(args.action())] + std::to_string(page->pageNumber()) + "x"
                + std::to_string(args.elements().size()));
            _lastRegion = args.region();
        };
        std::vector<Subscription> subscriptions;
        for (const auto& page : _document->getPages()) {
            subscriptions.push_back(page->annotationsChanged.subscribe(note));
            subscriptions.push_back(page->viewportsChanged.subscribe(
                [&](const auto& page, const auto& args) { note(page, args), events.back() += " viewport"; }));
        }
        subscriptions.push_back(_document->docModified.subscribe([&] { events.emplace_back("doc"); }));
        edit();
        return events;
    }

    std::vector<std::string> described(quint32 pageNumber = 1) const
    {
        std::vector<std::string> texts;
        for (const auto& annotation : annotations(pageNumber))
            texts.push_back(describe(*annotation));
        return texts;
    }
    std::vector<rudu::Obj> drawings() const
    {
        std::vector<rudu::Obj> drawings;
        for (const auto& annotation : annotations())
            drawings.push_back(drawingOf(annotation));
        return drawings;
    }
    // Returns all points of the appearances in page coordinates.
    std::vector<Point2D> drawnPoints() const
    {
        std::vector<Point2D> points;
        for (const auto& annotation : annotations())
            for (const Path2D& path : _document->getPaths(annotation->appearance()))
                for (const PathFigure2D& figure : path.data.figures)
                    for (const Point2D& point : figure.getVertices())
                        points.push_back(point.transform(path.transform * annotation->appearance()->matrix()));
        return points;
    }
    std::vector<std::shared_ptr<const IAnnotEditArgs>> edit(std::shared_ptr<const IAnnotEditArgs> args) const
    {
        return _document->editAnnots({std::move(args)});
    }

    Rectangle2D _lastRegion;
};

using Events = std::vector<std::string>;

// Whether the texts are equal, except for small differences between the numbers in them.
bool isAlike(const std::vector<std::string>& texts, const std::vector<std::string>& others)
{
    static const QRegularExpression separator(QStringLiteral("[ ,]"));
    const auto isSameWord = [](const QString& a, const QString& b) {
        return a == b || ((a.contains('.') || b.contains('.')) && std::abs(a.toDouble() - b.toDouble()) < 0.15);
    };
    return std::ranges::equal(texts, others, [&](const std::string& a, const std::string& b) {
        return std::ranges::equal(
            QString::fromStdString(a).split(separator), QString::fromStdString(b).split(separator), isSameWord);
    });
}

TEST_F(ElementOperationsTest, everyTypeSurvivesSaving)
{
    const std::vector<AnnotationPtr> records = everyKind();
    EXPECT_EQ(announced([&] { _document->addElements({records.begin(), records.end()}); }), Events({"Add1x12", "doc"}));
    const auto reopened = reopenedAnnotations();
    ASSERT_EQ(reopened.size(), records.size());
    for (std::size_t i = 0; i < records.size(); ++i) {
        EXPECT_TRUE(reopened[i]->appearance()) << i;
        if (!isTextReview(records[i]->type())) // their bounds are calculated from their regions
            EXPECT_EQ(describe(*reopened[i]), describe(*records[i]));
    }
    const auto highlight = std::dynamic_pointer_cast<IPdfTextHighlight>(reopened[6]);
    EXPECT_EQ(highlight->regions(), mark<DataTextHighlight>()->regions());
    EXPECT_EQ(highlight->bounds(), Rectangle2D(100, 660, 300, 712));
    EXPECT_EQ(rudu::ElementReader(drawingOf(highlight)).elements().front().state.blendMode, BlendMode2D::Multiply);
}

TEST_F(ElementOperationsTest, detachedAnnotationsAreAttachedAtTheirIndex)
{
    Elements all;
    for (int i = 0; i < 5; ++i)
        all.push_back(add(rectangle({i * 100.0, 0, i * 100.0 + 50, 50})));
    const auto before = described();
    const Elements some = {all[1], all[3], all[4]};
    EXPECT_EQ(announced([&] { _document->detachElements(some); }), Events({"Remove1x3", "doc"}));
    EXPECT_EQ(_lastRegion, Rectangle2D(100, 0, 450, 50));
    EXPECT_EQ(annotations().size(), 2);
    EXPECT_EQ(all[2]->index(), 1);
    EXPECT_EQ(all[1]->objectState(), PdfObjectState::Detached);
    _document->ruduDocument()->saveToBuffer(); // saving must not remove detached annotations

    EXPECT_EQ(_document->addElements(some), some);
    EXPECT_EQ(described(), before);
    const auto now = annotations();
    EXPECT_TRUE(std::ranges::equal(now, all));
    EXPECT_EQ(reopenedAnnotations().size(), 5);
    EXPECT_EQ(announced([&] { _document->addElements({all[0]}); }), Events({"doc"}));
}

// If a popup stayed on the page, its /Parent entry would keep the text of a deleted note in the file. Some programs
// leave several popups for one note.
TEST_F(ElementOperationsTest, popupsAndRepliesAreDetachedAndAttachedWithTheirAnnotation)
{
    const auto note = add(everyKind().back());
    const auto behind = add(rectangle());
    {
        const EngineLock engine = _document->lockEngine();
        rudu::Page page = _document->livePage(1)->ruduPage();
        for (int i = 0; i < 2; ++i) {
            rudu::Annot popup = engine->createAnnot(rudu::AnnotType::Popup, {0, 0, 50, 50});
            popup.obj().put("Parent", entriesOf(note));
            entriesOf(note).put("Popup", popup.obj());
            page.insertAnnot(1, popup);
        }
        rudu::Obj answered = entriesOf(note);
        for (int i = 0; i < 2; ++i) { // the second reply answers the first one
            rudu::Annot answer = engine->createAnnot(rudu::AnnotType::Text, {0, 0, 20, 20});
            answer.obj().put("IRT", answered);
            page.appendAnnot(answer);
            answered = answer.obj();
        }
        _document->livePage(1)->reloadAnnotations();
    }
    ASSERT_EQ(annotations().size(), 6);
    EXPECT_EQ(behind->index(), 3);
    const auto before = annotations();
    _document->detachElements({note});
    EXPECT_EQ(annotations(), std::vector{behind});
    _document->attachElements({note});
    EXPECT_EQ(annotations(), before);

    // Other programs may write a popup before its annotation. Detaching all elements of a page must also work if the
    // list contains popups, which are detached together with their annotation.
    _document->moveElements({{before[1], 1, {}, 0}});
    const auto reordered = annotations();
    const Elements all(reordered.begin(), reordered.end());
    _document->detachElements(all);
    EXPECT_TRUE(annotations().empty());
    _document->attachElements(all);
    EXPECT_EQ(annotations(), reordered);

    const auto answer = reordered.back();
    announced([&] { _document->moveElements({{note, 2, {300, 300}, -1}}); });
    EXPECT_EQ(answer->page(), page(2));
    EXPECT_TRUE(_lastRegion.contains(answer->bounds())) << "the reply would not be drawn";
}

// Browsers only show comments that have a popup, and overwrite the others when a user adds a comment. So this program
// adds a popup for each comment, but only lists it on the page when it writes the file.
TEST_F(ElementOperationsTest, popupsOfCommentsAreOnlyListedInTheFile)
{
    const auto highlight = add(mark<DataTextHighlight>());
    entriesOf(highlight).put("CreationDate", QStringLiteral("D:20260102120000+01'00'")); // as written by other programs
    entriesOf(highlight).put("C", std::vector<double>{1, 0.5, 0});
    entriesOf(highlight).erase("IC");
    const auto measured = add(line(DataMeasure::createNew(1, LengthUnit::Inches, 1, LengthUnit::Inches, 2)));
    _document->modifyLinePoints(std::dynamic_pointer_cast<IPdfLine>(measured), {100, 500, 150, 500});
    const QByteArray opened = _document->ruduDocument()->saveToBuffer();
    _document = PdfRuduDocument::create(rudu::PDFDoc::open(opened));
    const auto before = annotations();
    ASSERT_EQ(before.size(), 2);
    for (const char* text : {"Source missing", "", "Which source?"}) {
        const auto record = DataAnnotationBase::createFrom(before[0], true);
        record->setContents(text);
        _document->update({record});
        _document->ruduDocument()->saveToBuffer();
    }
    EXPECT_EQ(annotations(), before);
    EXPECT_TRUE(_document->ruduDocument()->saveToBuffer().startsWith(opened))
        << "a rewritten file would invalidate signatures";
    const auto inFile = reopenedAnnotations();
    ASSERT_EQ(inFile.size(), 3);
    EXPECT_EQ(entriesOf(inFile[0]).find("Popup"), entriesOf(inFile[2]));
    EXPECT_EQ(entriesOf(inFile[2]).find("Parent"), entriesOf(inFile[0]));

    _document->detachElements({before[0]});
    EXPECT_EQ(reopenedAnnotations().size(), 1);
}

// Some programs write annotations as direct objects into /Annots. A popup cannot refer to such an annotation, and would
// contain a copy of it with the previous comment.
TEST_F(ElementOperationsTest, replacedCommentsAreRemovedFromTheirPopup)
{
    const auto engine = rudu::PDFDoc::create();
    rudu::Page page = engine->createPage({0, 0, 600, 800});
    engine->appendPage(page);
    rudu::Obj square = page.obj().put("Annots", rudu::NewArray()).append(rudu::NewDict());
    square.put("Subtype", rudu::Name{"Square"});
    square.put("Rect", Rectangle2D(100, 100, 200, 200));
    QByteArray file = engine->saveToBuffer();
    for (const char* text : {"Nonsense", "Which source?"}) {
        _document = PdfRuduDocument::create(rudu::PDFDoc::open(file));
        const auto record = DataAnnotationBase::createFrom(annotations()[0], true);
        record->setContents(text);
        _document->update({record});
        file = _document->ruduDocument()->saveToBuffer();
        EXPECT_TRUE(file.contains(text));
    }
    EXPECT_FALSE(file.contains("Nonsense"));
}

TEST_F(ElementOperationsTest, movesToAnotherPageAreUndone)
{
    const auto moved = add(rectangle({0, 0, 50, 50}));
    const auto other = add(rectangle());
    const auto before = described();
    const auto move = [&](quint32 page, Point2D offset, int index) {
        return announced([&] { _document->moveElements({{moved, page, offset, index}, {other, 3, {}, -1}}); });
    };
    EXPECT_EQ(move(2, {10, 20}, -1), Events({"Remove1x1", "Add2x1", "doc"}));
    EXPECT_EQ(moved->page(), page(2));
    EXPECT_EQ(moved->bounds(), Rectangle2D(10, 20, 60, 70));
    EXPECT_EQ(annotations(2), std::vector{moved});
    EXPECT_EQ(move(1, {-10, -20}, 0), Events({"Remove2x1", "Add1x1", "doc"}));
    EXPECT_EQ(described(), before);
}

// Undo removes an inserted page, and redo inserts it again. The next steps of the history refer to annotations of this
// page, so redo must restore the same objects.
TEST_F(ElementOperationsTest, annotationsOfARestoredPageAreMoved)
{
    const auto moved = add(rectangle());
    _document->attachPages(1, _document->deletePages(PagesDeleteArgs({1})));
    EXPECT_EQ(moved->objectState(), PdfObjectState::Attached);
    _document->moveElements({{moved, 2, {}, -1}});
    EXPECT_TRUE(annotations(1).empty());
    EXPECT_EQ(annotations(2), std::vector{moved});
}

// This program writes popups after all other annotations. Other programs write each popup directly after its
// annotation. If the order changes, the next save rewrites the whole file.
TEST_F(ElementOperationsTest, undoOfAMoveRestoresTheOrderWithPopups)
{
    for (const char* text : {"", "Why?", "", "Which source?"}) {
        const auto shape = rectangle();
        shape->setContents(text);
        add(shape);
    }
    _document = PdfRuduDocument::create(rudu::PDFDoc::open(_document->ruduDocument()->saveToBuffer()));
    const auto first = annotations()[1];
    const auto second = annotations()[3];
    ASSERT_EQ(annotations().size(), 6);
    for (const int placeOfPopup : {4, 2}) {
        _document->moveElements({{annotations()[4], 1, {}, placeOfPopup}});
        const auto before = annotations();
        _document->moveElements({{first, 2, {}, -1}});
        _document->moveElements({{first, 1, {}, 1}});
        EXPECT_EQ(annotations(), before);
        const int place = second->index();
        _document->moveElements({{first, 2, {}, -1}, {second, 2, {}, -1}});
        EXPECT_EQ(annotations(2).size(), 4);
        _document->moveElements({{first, 1, {}, 1}, {second, 1, {}, place}});
        EXPECT_EQ(annotations(), before);
    }
}

TEST_F(ElementOperationsTest, elementsKeepTheirArrangementOnARotatedPage)
{
    const auto upper = add(rectangle({100, 150, 140, 160}));
    const auto lower = add(rectangle({100, 100, 110, 110}));
    const auto seen = [](const auto& element) {
        return element->bounds().transform(element->page()->defaultMatrix()).bounds();
    };
    const Point2D way = seen(upper).center() - seen(lower).center();
    const Rectangle2D before = seen(upper);
    _document->rotatePages(PagesRotateArgs({2}, PageRotation::Clockwise90, RotationDirection::Clockwise));
    _document->moveElements({{upper, 2, {300, 300}, -1}, {lower, 2, {300, 300}, -1}});
    EXPECT_TRUE((seen(upper).center() - seen(lower).center()).equalTo(way, 0.01));
    EXPECT_TRUE(seen(upper).equals({seen(upper).center(), before.width(), before.height()}, 0.01));
}

TEST_F(ElementOperationsTest, notesAreUprightAtTheSamePositionAsInOtherViewers)
{
    constexpr int print = 1 << 2;
    constexpr int upright = 1 << 4; // NoRotate flag, written by most programs, although viewers do not need it
    const auto box = [](const Rectangle2D& place, ColorComponents color) {
        Path2D path(PathGeometry2D(PathFigure2D::createRectangle(place, true)));
        path.fill = color;
        return path;
    };
    for (const int flags : {print, print | upright}) {
        const auto record = std::make_shared<DataNote>();
        record->setPage(page());
        record->setBounds({100, 100, 120, 140});
        record->setAppearance(std::make_shared<DataAppearance>(Rectangle2D(0, 0, 20, 40),
            std::vector<IVectorElement2D>{
                box({0, 0, 20, 40}, ColorPalette::blue), box({0, 30, 20, 40}, ColorPalette::red)}));
        const auto note = add(record);
        entriesOf(note).put("F", flags);

        const auto expectUpright = [&](const char* step) {
            const quint32 number = note->page()->pageNumber();
            const QImage elsewhere = poppler::draw(_document->ruduDocument()->saveToBuffer(), int(number));
            const auto here = QImage::fromData(
                await(_document->renderThumbnail(number, quint32(elsewhere.width()), quint32(elsewhere.height()), {})));
            const Rectangle2D seen = note->bounds().transform(note->page()->defaultMatrix()).bounds();
            EXPECT_TRUE(seen.equals({seen.center(), 20, 40}, 0.01)) << step;
            const QPoint corner(qRound(seen.minX()), qRound(seen.minY()));
            for (const QImage& picture : {here, elsewhere}) {
                EXPECT_EQ(picture.pixel(corner + QPoint(1, 1)), 0xFFFF0000) << step;
                EXPECT_EQ(picture.pixel(corner + QPoint(18, 38)), 0xFF0000FF) << step;
                EXPECT_EQ(picture.pixel(corner + QPoint(-2, 20)), 0xFFFFFFFF) << step;
            }
        };
        const auto turn = [&] {
            _document->rotatePages(PagesRotateArgs({1}, PageRotation::Clockwise90, RotationDirection::Clockwise));
        };
        expectUpright("new");
        for (const char* const step : {"turned by 90", "turned by 180", "turned by 270"}) {
            turn();
            EXPECT_EQ(note->bounds().center(), Point2D(110, 120));
            expectUpright(step);
        }
        _document->transformElements({note}, Matrix2D::createTranslation({30, 50}));
        expectUpright("moved");
        _document->moveElements({{note, 2, {290, 40}, -1}});
        EXPECT_EQ(note->bounds(), Rectangle2D(110, 160, 130, 200));
        expectUpright("on another page");
        _document->moveElements({{note, 1, {-70, 240}, -1}});
        expectUpright("back on the turned one");
        turn();
        EXPECT_EQ(note->bounds(), record->bounds());
        _document->detachElements({note});
    }
}

TEST_F(ElementOperationsTest, transformationsAreUndoneByTheirInverse)
{
    const std::vector<AnnotationPtr> records = everyKind();
    const Elements all = _document->addElements({records.begin(), records.end()});
    const auto before = described();
    const Matrix2D turn = Matrix2D::createRotation(Angle::fromDegrees(30), {200, 300});
    const Matrix2D stretch = Matrix2D::createScale(1.5, 0.5, {100, 100});
    for (const Matrix2D& matrix : {Matrix2D::createTranslation({20, -30}), turn, stretch, turn * stretch}) {
        EXPECT_EQ(announced([&] { _document->transformElements(all, matrix); }), Events({"Update1x12", "doc"}));
        const auto line = std::dynamic_pointer_cast<IPdfLine>(annotations()[3]);
        const Line2D onPage =
            line->line().transform(*line->appearance()->computeAppearanceSpaceToAnnotSpaceTransform());
        EXPECT_TRUE(onPage.point2.equalTo(Point2D(172, 500).transform(matrix), 0.01))
            << matrix.toString().toStdString();
        // Other programs read /L in page coordinates.
        EXPECT_NEAR(entriesOf(line).find("L").at(2).asNumber().value_or(0), onPage.point2.x, 0.01);
        _document->transformElements(all, matrix.inverse());
        EXPECT_EQ(described(), before) << matrix.toString().toStdString();
    }
    EXPECT_THROW(_document->transformElements(all, Matrix2D::createScale(0, 1)), ArgumentError);
    EXPECT_EQ(described(), before);
}

TEST_F(ElementOperationsTest, notesWithoutAnAppearanceAreMoved)
{
    const auto note = add(everyKind().back());
    entriesOf(note).erase("AP");
    std::dynamic_pointer_cast<PdfRuduAnnotationBase>(note)->refreshAnnotationWrapper();
    const Matrix2D turn = Matrix2D::createRotation(Angle::fromDegrees(30));
    _document->transformElements({note}, turn);
    _document->transformElements({note}, turn.inverse() * Matrix2D::createTranslation({-100, 20}));
    EXPECT_TRUE(note->bounds().equals({400, 720, 424, 744}, 0.01));
}

TEST_F(ElementOperationsTest, everyChangeUpdatesTheModificationDate)
{
    const auto line = std::dynamic_pointer_cast<IPdfLine>(add(everyKind()[3]));
    const auto args = createEditArgs(*line);
    args->color = ColorPalette::green;
    const std::function<void()> changes[] = {
        [&] { _document->transformElements({line}, Matrix2D::createTranslation({5, 5})); },
        [&] { _document->editAnnots({args}); },
        [&] { _document->modifyLinePoints(line, {{10, 10}, {90, 90}}); },
    };
    for (const auto& change : changes) {
        const QDateTime longAgo({2020, 1, 1}, {}, Qt::UTC);
        entriesOf(line).put("M", longAgo);
        change();
        EXPECT_GT(line->dateModified(), longAgo);
    }
}

TEST_F(ElementOperationsTest, copiesOfTransformedAnnotationsKeepPositionAndAppearance)
{
    const std::vector<AnnotationPtr> records = everyKind();
    const Elements all = _document->addElements({records.begin(), records.end()});
    _document->transformElements(all, Matrix2D::createRotation(Angle::fromDegrees(20), {200, 300}));
    const auto other = PdfRuduDocument::create(rudu::PDFDoc::open(numberedPdf(1)));
    for (const auto& target : {_document, other}) {
        Elements copies;
        for (const auto& element : all) {
            const auto copy = DataPageElementBase::createCopy(element, true);
            copy->setPage(target->getPage(1));
            copy->transform(Matrix2D::createTranslation({7, -9}));
            copies.push_back(copy);
        }
        const Elements added = target->addElements(copies);
        for (std::size_t i = 0; i < all.size(); ++i) {
            const auto original = std::dynamic_pointer_cast<IPdfAnnotation>(all[i]);
            const auto copy = std::dynamic_pointer_cast<IPdfAnnotation>(added[i]);
            EXPECT_TRUE(copy->bounds().equals(original->bounds() + Point2D(7, -9), 0.01)) << i;
            EXPECT_TRUE(copy->appearance()->matrix().equalTo(
                original->appearance()->matrix() * Matrix2D::createTranslation({7, -9}), 0.01))
                << i;
            EXPECT_EQ(drawingOf(copy).streamData(), drawingOf(original).streamData()) << i;
        }
    }
    const auto line = std::dynamic_pointer_cast<IPdfLine>(other->getPage(1)->searchAnnotations({})[3]);
    const Point2D start = Point2D(100, 500).rotate(Angle::fromDegrees(20), {200, 300}) + Point2D(7, -9);
    EXPECT_TRUE(line->line().point1.transform(line->appearance()->matrix()).equalTo(start, 0.01));
}

TEST_F(ElementOperationsTest, draggingPointsOfTransformedShapesIsUndoneExactly)
{
    const auto line = std::dynamic_pointer_cast<IPdfLine>(add(this->line()));
    const auto polygon = std::dynamic_pointer_cast<IPdfPolygon>(add(everyKind()[4]));
    const Matrix2D steps[] = {Matrix2D::createRotation(std::numbers::pi / 3, {50, 50}),
        Matrix2D::createTranslation({33, 44}), Matrix2D::createScale(2, 3, {10, 10})};
    std::vector<std::tuple<std::vector<std::string>, Line2D, Polygon2D>> history;
    for (const Matrix2D& step : steps) {
        history.emplace_back(described(), line->line(), polygon->shape());
        _document->modifyLinePoints(line, {line->line().point1, line->line().point2 + Point2D(20, 30)});
        _document->modifyShape(polygon, polygon->shape().translate({5, 5}));
        _document->transformElements({line, polygon}, step);
    }
    for (int i = 2; i >= 0; --i) {
        const auto& [texts, oldLine, oldShape] = history[i];
        _document->transformElements({line, polygon}, steps[i].inverse());
        _document->modifyLinePoints(line, oldLine);
        EXPECT_EQ(announced([&] { _document->modifyShape(polygon, oldShape); }), Events({"Update1x0", "doc"}));
        EXPECT_EQ(described(), texts) << i;
    }
}

TEST_F(ElementOperationsTest, aTextBoxGrowsDownWithItsText)
{
    const auto text = std::dynamic_pointer_cast<IPdfFreeText>(
        add(DataFreeText::createNew(page(), QStringLiteral("Hello"), {300, 500, 400, 520}, 10, ColorPalette::blue)));
    const auto rewrite = [&](const QString& contents) {
        const auto record = DataAnnotationBase::createFrom(text);
        record->setContents(contents);
        _document->update({record});
    };
    rewrite(QStringLiteral("Hello again")); // the box has room for two lines
    EXPECT_EQ(text->bounds(), Rectangle2D(300, 500, 400, 520));
    rewrite(QString(100, u'x'));
    EXPECT_NEAR(text->bounds().minY(), 520 - 5 * 11, 1);
    EXPECT_EQ(text->bounds().maxY(), 520);
    rewrite(QStringLiteral("Hello"));
    EXPECT_TRUE(text->bounds().equals({300, 500, 400, 520}, 1e-6));

    const auto larger = createEditArgs(*text);
    larger->fontSize = 40;
    const auto inverse = _document->editAnnots({larger});
    EXPECT_LT(text->bounds().minY(), 520 - 40);
    _document->editAnnots(inverse);
    EXPECT_TRUE(text->bounds().equals({300, 500, 400, 520}, 1e-6));
}

TEST_F(ElementOperationsTest, editsAreUndoneExactly)
{
    const std::vector<AnnotationPtr> records = everyKind();
    _document->addElements({records.begin(), records.end()});
    const auto all = annotations();
    const auto before = described();
    const auto drawn = drawings();
    const auto restyle = [](auto args) {
        if constexpr (requires { args->foreground; }) {
            args->foreground = ColorPalette::orange;
            args->fontSize = 20;
        } else {
            args->color = ColorPalette::orange;
        }
        if constexpr (requires { args->thickness; })
            args->thickness = 7;
        return args;
    };
    const std::vector<std::shared_ptr<const IAnnotEditArgs>> edits = {
        restyle(createEditArgs(dynamic_cast<const IPdfRectangle&>(*all[0]))),
        restyle(createEditArgs(dynamic_cast<const IPdfEllipse&>(*all[2]))),
        restyle(createEditArgs(dynamic_cast<const IPdfLine&>(*all[3]))),
        restyle(createEditArgs(dynamic_cast<const IPdfPolygon&>(*all[4]))),
        restyle(createEditArgs(dynamic_cast<const IPdfPath&>(*all[5]))),
        restyle(createEditArgs(dynamic_cast<const IPdfFreeText&>(*all[10]))),
        std::make_shared<PdfPathEditArgs>(1, 5), // contains no changes, so it is skipped
    };
    const auto inverse = _document->editAnnots(edits);
    ASSERT_EQ(inverse.size(), 6);
    for (const int i : {0, 2, 3, 4, 5, 10}) {
        EXPECT_NE(describe(*all[i]), before[i]);
        const auto painted = rudu::ElementReader(drawingOf(all[i])).elements();
        const auto& state = painted.at(0).state;
        EXPECT_EQ(RuduExtensions::toPortable(painted[0].isStroked ? state.strokeColor : state.fillColor),
            ColorPalette::orange);
        EXPECT_EQ(painted[0].isStroked, i != 5 && i != 10) << i;
    }

    // Undo must also work if an annotation was removed and restored after the edit.
    _document->detachElements({all[0]});
    _document->attachElements({all[0]});
    const auto redo = _document->editAnnots(inverse);
    EXPECT_EQ(described(), before);
    EXPECT_EQ(drawings(), drawn);
    EXPECT_EQ(redo.size(), 6);
}

TEST_F(ElementOperationsTest, undoOfRandomEditsRestoresTheOriginalState)
{
    const std::vector<AnnotationPtr> records = everyKind();
    _document->addElements({records.begin(), records.end()});
    const auto drawn = drawnPoints();
    std::mt19937 random(17); // fixed seed, so that each run uses the same sequence
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    std::vector<std::pair<std::vector<std::string>, std::function<void()>>> history;

    const auto transform = [&](const std::shared_ptr<IPdfElement>& element) {
        const Matrix2D matrices[] = {Matrix2D::createTranslation({double(pick(50)), double(pick(50))}),
            Matrix2D::createRotation(Angle::fromDegrees(pick(360)), {300, 400}),
            Matrix2D::createScale(0.5 + pick(10) / 8.0, 0.5 + pick(10) / 8.0, {300, 400})};
        const Matrix2D matrix = matrices[pick(3)];
        _document->transformElements({element}, matrix);
        return [this, element, matrix] { _document->transformElements({element}, matrix.inverse()); };
    };
    const auto restyle = [&](const AnnotationPtr& annotation) -> std::function<void()> {
        const auto ink = std::dynamic_pointer_cast<IPdfPath>(annotation);
        std::shared_ptr<const IAnnotEditArgs> args;
        const auto color = ColorComponents(quint8(pick(256)), 0, 0);
        std::shared_ptr<StrokeEditArgs> edit;
        if (const auto line = std::dynamic_pointer_cast<IPdfLine>(annotation))
            edit = createEditArgs(*line);
        else if (const auto polygon = std::dynamic_pointer_cast<IPdfPolygon>(annotation))
            edit = createEditArgs(*polygon);
        else if (const auto rectangle = std::dynamic_pointer_cast<IPdfRectangle>(annotation))
            edit = createEditArgs(*rectangle);
        else if (const auto ellipse = std::dynamic_pointer_cast<IPdfEllipse>(annotation))
            edit = createEditArgs(*ellipse);
        if (edit) {
            edit->color = color;
            edit->thickness = 1 + pick(9);
            args = edit;
        } else if (ink) {
            const auto edit = createEditArgs(*ink);
            edit->color = color;
            args = edit;
        } else {
            return [] { };
        }
        const auto undo = _document->editAnnots({args});
        return [this, undo] { _document->editAnnots(undo); };
    };
    const auto drag = [&](const AnnotationPtr& annotation) -> std::function<void()> {
        const auto line = std::dynamic_pointer_cast<IPdfLine>(annotation);
        if (!line)
            return [] { };
        const Line2D before = line->line();
        _document->modifyLinePoints(line, {before.point1, before.point2 + Point2D(pick(40), pick(40))});
        return [this, line, before] { _document->modifyLinePoints(line, before); };
    };
    const auto remove = [&](const std::shared_ptr<IPdfElement>& element) {
        _document->detachElements({element});
        return [this, element] { _document->attachElements({element}); };
    };
    const auto move = [&](const std::shared_ptr<IPdfElement>& element) {
        const int index = element->index();
        _document->moveElements({{element, 2, {5, 5}, -1}});
        return [this, element, index] { _document->moveElements({{element, 1, {-5, -5}, index}}); };
    };
    for (int step = 0; step < 300; ++step) {
        const auto all = annotations();
        if (all.empty())
            break;
        const auto annotation = all[pick(int(all.size()))];
        const auto before = described();
        const int kind = pick(40);
        history.emplace_back(before,
            kind == 0       ? remove(annotation)
                : kind == 1 ? std::function<void()>(move(annotation))
                : kind < 15 ? restyle(annotation)
                : kind < 25 ? drag(annotation)
                            : transform(annotation));
    }
    for (; !history.empty(); history.pop_back()) {
        history.back().second();
        ASSERT_TRUE(isAlike(described(), history.back().first))
            << history.size() << testing::PrintToString(described()) << testing::PrintToString(history.back().first);
    }
    EXPECT_TRUE(std::ranges::equal(
        drawnPoints(), drawn, [](const Point2D& a, const Point2D& b) { return a.equalTo(b, 0.05); }));
}

TEST_F(ElementOperationsTest, invisibleChangesAreIgnored)
{
    const auto rectangle = add(this->rectangle());
    const auto args = createEditArgs(dynamic_cast<const IPdfRectangle&>(*rectangle));
    args->thickness = 4.0005;
    args->color = ColorPalette::red;
    EXPECT_EQ(announced([&] { EXPECT_FALSE(edit(args).front()->hasChanges()); }), Events());
    args->thickness = 5;
    int modifications = 0;
    const auto subscription = rectangle->modified.subscribe([&](const auto& annotation) {
        EXPECT_EQ(annotation, rectangle);
        ++modifications;
    });
    const auto undo = edit(args).front();
    EXPECT_EQ(modifications, 1);
    add(everyKind().back());
    _document->moveElements({{rectangle, 2, {}, -1}}); // undo must find the annotation on any page
    edit(undo);
    EXPECT_EQ(std::dynamic_pointer_cast<IPdfRectangle>(rectangle)->strokeThickness(), 4);
}

// A comment changes nothing visible. Appearances that cannot be regenerated, such as images, ink and those of other
// software, must be kept.
TEST_F(ElementOperationsTest, commentsDoNotChangeAppearances)
{
    std::vector<AnnotationPtr> records = everyKind();
    QBuffer png;
    QImage picture(20, 10, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.save(&png, "PNG");
    records.push_back(DataRectangle::createNewImage(
        page(), {0, 0, 300, 300}, false, true, png.data(), 20, 10, PhotoOrientation::Rotate90));
    _document->addElements({records.begin(), records.end()});
    const auto before = described();
    const auto drawn = drawings();

    std::vector<std::shared_ptr<DataAnnotationBase>> comments;
    std::vector<std::shared_ptr<DataPageElementBase>> originals;
    for (const auto& annotation : annotations()) {
        if (annotation->type() == PdfAnnotationType::FreeText)
            continue; // its contents are the displayed text, not a comment
        comments.push_back(DataAnnotationBase::createFrom(annotation));
        comments.back()->setContents(QStringLiteral("A comment"));
        originals.push_back(DataPageElementBase::createFrom(annotation));
    }
    EXPECT_EQ(announced([&] { _document->update(comments); }), Events({"Update1x12", "doc"}));
    EXPECT_EQ(annotations().back()->contents(), QStringLiteral("A comment"));
    EXPECT_EQ(drawings(), drawn);
    _document->updateElements(originals);
    EXPECT_EQ(described(), before);
    EXPECT_EQ(drawings(), drawn);

    // Other programs regenerate the appearance of a rectangle when its comment changes, but not that of a stamp.
    EXPECT_EQ(entriesOf(annotations().back()).find("Subtype").asName(), "Stamp");
    EXPECT_EQ(describe(*reopenedAnnotations().at(annotations().size() - 1)), describe(*annotations().back()));
}

TEST_F(ElementOperationsTest, erasedPartsOfTextMarkupAreSavedAndRestoredByUndo)
{
    add(mark<DataTextUnderline>());
    _document = PdfRuduDocument::create(rudu::PDFDoc::open(_document->ruduDocument()->saveToBuffer()));
    const auto underline = std::dynamic_pointer_cast<IPdfTextUnderline>(annotations().front());
    const auto before = described();
    const auto whole = DataPageElementBase::createFrom(underline, true);

    const auto rest = std::make_shared<DataTextUnderline>(underline);
    rest->subtractRegions({Rectangle2D(150, 699, 200, 713).toQuadrilateral()});
    _document->updateElements({rest});
    EXPECT_EQ(underline->regions().size(), 4);
    const auto reopened = std::dynamic_pointer_cast<IPdfTextReview>(reopenedAnnotations().front());
    EXPECT_EQ(reopened->regions().size(), 4);
    const auto lines = std::dynamic_pointer_cast<PdfRuduAppearance>(underline->appearance())->readPaths();
    Rectangle2D drawn;
    for (const Path2D& line : lines)
        drawn = drawn.unite(line.computeBounds());
    EXPECT_NEAR(drawn.maxY(), 700, 3); // the highest line is below its text, which extends to 712
    EXPECT_EQ(underline->bounds(), drawn);

    _document->updateElements({whole});
    EXPECT_EQ(described(), before);
    rest->setRegions({});
    _document->updateElements({rest});
    EXPECT_FALSE(underline->appearance());
    _document->updateElements({whole});
    EXPECT_EQ(described(), before);
}

TEST_F(ElementOperationsTest, measurementsAreUpdatedWhenTheScaleChanges)
{
    const auto inches = DataMeasure::createNew(1, LengthUnit::Inches, 1, LengthUnit::Inches, 2);
    const auto measured = add(line(inches));
    const auto addWith = [&](const QString& contents) {
        const auto added = add(line(inches));
        const auto changed = DataAnnotationBase::createFrom(added);
        changed->setContents(contents);
        _document->update({changed});
        return added;
    };
    const auto commented = addWith(QStringLiteral("10.0 in"));
    const auto foreign = addWith(QStringLiteral("1 in"));
    const auto plain = add(line());
    EXPECT_EQ(measured->contents(), QStringLiteral("1.00in"));

    const auto viewport = DataViewport::createFrom(page(), false);
    viewport->setMeasurement(DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2));
    Elements added;
    EXPECT_EQ(announced([&] { added = _document->addElements({viewport}); }),
        Events({"Update1x3", "Add1x1 viewport", "doc"}));
    EXPECT_EQ(measured->contents(), QStringLiteral("2.00ft"));
    EXPECT_EQ(foreign->contents(), QStringLiteral("2.00ft"));
    EXPECT_EQ(commented->contents(), QStringLiteral("10.0 in"));
    EXPECT_EQ(plain->contents(), QString());
    EXPECT_EQ(entriesOf(measured).find("Measure").find("R").asText(), QStringLiteral("1in = 2ft"));
    const auto texts = rudu::ElementReader(drawingOf(commented)).elements();
    EXPECT_EQ(texts.back().text.text, QStringLiteral("2.00ft"));

    const auto onPage = page()->searchViewports();
    const auto record = DataViewport::createFrom(onPage.front());
    record->setName(QStringLiteral("Plan"));
    EXPECT_EQ(announced([&] { _document->updateElements({record}); }), Events({"Update1x1 viewport", "doc"}));
    EXPECT_EQ(onPage.front()->name(), QStringLiteral("Plan"));
    _document->detachElements({onPage.front()});
    EXPECT_TRUE(page()->searchViewports().empty());
    _document->attachElements({onPage.front()});
    EXPECT_EQ(page()->searchViewports(), onPage);
}

// Other software stores more in /Measure than this program reads, such as geographic coordinates.
TEST_F(ElementOperationsTest, updateKeepsUnknownEntriesOfAnUnchangedScale)
{
    const auto measured = add(line(DataMeasure::createNew(1, LengthUnit::Inches, 1, LengthUnit::Inches, 2)));
    rudu::Obj measure = entriesOf(measured).find("Measure");
    measure.put("CYX", 10);
    const auto changed = DataAnnotationBase::createFrom(measured);
    changed->setContents(QStringLiteral("Length of the wall"));
    _document->update({changed});
    EXPECT_EQ(measured->contents(), QStringLiteral("Length of the wall"));
    EXPECT_EQ(entriesOf(measured).find("Measure").find("CYX").asInt(), 10);
}

TEST_F(ElementOperationsTest, labelsWithThousandsSeparatorsAreUpdatedInAnyLanguage)
{
    const QLocale before;
    struct Case {
        const char* language;
        quint32 decimals;
        QString contents;
    };
    const Case cases[] = {
        {"de_DE", 2, QStringLiteral("2.000,00ft")},
        {"fr_FR", 2, QStringLiteral("2\u202F000,00ft")},
        {"fr_FR", 0, QStringLiteral("2\u202F000ft")},
        {"de_CH", 0, QStringLiteral("2\u2019000ft")},
    };
    for (const auto& [language, decimals, contents] : cases) {
        const auto scale = [&](double feet) {
            return DataMeasure::createNew(1, LengthUnit::Inches, feet, LengthUnit::Feet, decimals);
        };
        QLocale::setDefault(QLocale(QLocale::English));
        const auto measured = add(line(scale(1250)));
        const auto plan = DataViewport::createFrom(page(), false);
        plan->setMeasurement(scale(2000));
        QLocale::setDefault(QLocale(QLatin1String(language)));
        _document->addElements({plan});
        EXPECT_EQ(measured->contents(), contents);
    }
    QLocale::setDefault(before);
}

TEST_F(ElementOperationsTest, copiedAndMovedMeasurementsAdoptTheScaleOfTheirPage)
{
    const auto measured = add(line(DataMeasure::createNew(1, LengthUnit::Inches, 1, LengthUnit::Inches, 2)));
    const auto plan = DataViewport::createFrom(page(2), false);
    plan->setMeasurement(DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2));
    _document->addElements({plan});
    const auto copy = DataAnnotationBase::createFrom(measured, true, true);
    copy->setPage(page(2));
    EXPECT_EQ(add(copy)->contents(), QStringLiteral("2.00ft"));
    _document->moveElements({{measured, 2, {}, -1}});
    EXPECT_EQ(measured->contents(), QStringLiteral("2.00ft"));
}

TEST_F(ElementOperationsTest, aDetailKeepsItsOwnScale)
{
    const auto detail = DataViewport::createFrom(page(), false);
    detail->setBounds({10, 10, 50, 50});
    detail->setMeasurement(DataMeasure::createNew(1, LengthUnit::Inches, 2, LengthUnit::Feet, 2));
    _document->addElements({detail});
    _document->insertViewport(DataViewport::createFrom(page(), false));
    auto regions = page()->searchViewports();
    EXPECT_EQ(regions.back()->bounds(), detail->bounds()); // other programs search the viewports from the end
    for (int order = 0; order < 2; ++order) { // some files contain the viewports in the reverse order
        const auto scaleAt = [&](const Point2D& place) {
            return DataViewport::findScale(regions, {place, place})->ratioLabel();
        };
        EXPECT_EQ(scaleAt({20, 20}), QStringLiteral("1in = 2ft"));
        EXPECT_EQ(scaleAt({60, 60}), QStringLiteral("1in = 1in"));
        std::ranges::reverse(regions);
    }
}

// A direct annotation becomes another object when the engine repairs the file. The engine does this when it reads the
// damaged object, or before the first change.
TEST_F(ElementOperationsTest, editsAreSavedIfDamageIsDetectedLate)
{
    const auto engine = rudu::PDFDoc::open(numberedPdf(3));
    rudu::Obj inner = engine->page(1).obj().put("Annots", rudu::NewArray()).append(rudu::NewDict());
    inner.put("Subtype", rudu::Name{"Square"});
    inner.put("Rect", Rectangle2D(100, 100, 200, 200));
    engine->page(3).obj().put("Extra", engine->createObject(rudu::NewDict())).put("Lost", 4711);
    QByteArray file = engine->saveToBuffer();
    const qsizetype lost = file.lastIndexOf('\n', file.lastIndexOf(" 0 obj", file.indexOf("Lost 4711"))) + 1;
    const auto listed = [](qsizetype place) { return QByteArray::number(place).rightJustified(10, '0') + " 00000 n"; };
    ASSERT_TRUE(file.contains(listed(lost)));
    file.replace(listed(lost), listed(lost + 5));

    for (const bool isFoundByReading : {false, true}) {
        _document = PdfRuduDocument::create(rudu::PDFDoc::open(file));
        ASSERT_EQ(annotations().size(), 1);
        if (isFoundByReading)
            _document->ruduDocument()->saveToBuffer();
        const auto args = std::make_shared<PdfRectangleEditArgs>(1, 0);
        args->color = ColorPalette::green;
        edit(args);
        const auto reopened = std::dynamic_pointer_cast<IPdfRectangle>(reopenedAnnotations().at(0));
        EXPECT_EQ(reopened->strokeColor(), ColorPalette::green) << isFoundByReading;
    }
}

TEST_F(ElementOperationsTest, failedEditsChangeNothing)
{
    const auto rectangle = add(this->rectangle());
    const auto stranger = [&] {
        const auto other = PdfRuduDocument::create(rudu::PDFDoc::open(_document->ruduDocument()->saveToBuffer()));
        return std::pair(other, other->getPage(1)->searchAnnotations({}).front());
    }();
    const auto record = DataAnnotationBase::createFrom(rectangle);
    record->setIndex(7);
    const auto orphan = std::make_shared<DataRectangle>();
    const auto wrongArgs = std::make_shared<PdfPathEditArgs>(1, 0);
    const auto wrongPlace = std::make_shared<PdfRectangleEditArgs>(1, 7);
    const auto negative = std::make_shared<PdfRectangleEditArgs>(1, 0);
    wrongArgs->color = wrongPlace->color = negative->color = ColorPalette::green;
    negative->thickness = -1;

    const quint64 revision = _document->ruduDocument()->revision();
    const std::function<void()> attempts[] = {
        [&] { _document->addElements({rectangle, orphan}); },
        [&] { _document->detachElements({rectangle, stranger.second}); },
        [&] { _document->transformElements({stranger.second}, {}); },
        [&] { _document->editAnnots({wrongArgs}); },
        [&] { _document->editAnnots({negative}); },
        [&] { _document->editAnnots({negative, wrongPlace}); },
        [&] { _document->updateElements({record, orphan}); },
    };
    for (const auto& attempt : attempts)
        EXPECT_EQ(announced([&] { EXPECT_THROW(attempt(), ArgumentError); }), Events()) << &attempt - attempts;
    EXPECT_EQ(_document->ruduDocument()->revision(), revision);

    const auto copy = std::make_shared<DataRectangle>(std::dynamic_pointer_cast<IPdfRectangle>(rectangle));
    EXPECT_EQ(announced([&] { _document->remove(copy); }), Events({"Remove1x1", "doc"})); // the copy is found by its ID
    EXPECT_EQ(announced([&] { _document->remove(copy); }), Events());
}

} // namespace
