#include "DocumentsFixture.h"

#include <document/DataShapes.h>
#include <document/SearchQueries.h>
#include <random>
#include <support/Widgets.h>

namespace {

// Content of a document that undo, saving and a restart must restore: one line for each page, annotation and bookmark.
// Numbers are separate, because they are compared with a tolerance.
struct State {
    std::vector<std::string> texts;
    std::vector<double> numbers;

    void add(const QString& text, std::initializer_list<double> values = {})
    {
        texts.push_back(text.toStdString());
        numbers.insert(numbers.end(), values);
    }
    bool isLike(const State& other) const
    {
        const auto isNear = [](double a, double b) { return std::abs(a - b) < 0.2; };
        return texts == other.texts && std::ranges::equal(numbers, other.numbers, isNear);
    }
    friend std::ostream& operator<<(std::ostream& out, const State& state)
    {
        for (const auto& text : state.texts)
            out << text << '\n';
        for (const double number : state.numbers)
            out << std::round(number * 10) / 10 << ' ';
        return out << '\n';
    }
};

QString looksOf(const IPdfAnnotation& item)
{
    if (const auto* const shape = dynamic_cast<const IPdfShape*>(&item))
        return QStringLiteral(" %1 %2").arg(shape->strokeColor().value, 0, 16).arg(qRound(shape->strokeThickness()));
    if (const auto* const box = dynamic_cast<const IPdfWidgetTextBox*>(&item))
        return ' ' + box->text();
    return {};
}

template <class Document>
void addBookmarks(State& state, Document& doc, const std::shared_ptr<IPdfBookmark>& parent, const QString& indent)
{
    for (const auto& bookmark : doc.searchBookmarks(parent)) {
        const auto page = bookmark->targetPage();
        state.add(QStringLiteral("%1%2 > %3").arg(indent, bookmark->title()).arg(page ? page->pageNumber() : 0));
        addBookmarks(state, doc, bookmark, indent + "  ");
    }
}

template <class Document> State stateOf(Document& doc)
{
    State state;
    for (const auto& page : doc.getPages()) {
        state.add(QStringLiteral("page %1 turned %2").arg(page->pageNumber()).arg(int(page->rotation())),
            {page->bounds().width(), page->bounds().height()});
        for (const auto& item : page->searchAnnotations(AnnotationSearchQuery())) {
            if (item->type() == PdfAnnotationType::Unknown)
                continue; // pop-up annotations, which are in the saved file, but not in the open document
            const Rectangle2D box = item->bounds();
            const auto name = QStringLiteral("  %1 %2 '%3'").arg(int(item->type())).arg(item->id(), item->contents());
            state.add(name + looksOf(*item), {box.minX(), box.minY(), box.maxX(), box.maxY()});
        }
    }
    addBookmarks(state, doc, nullptr, "bookmark ");
    return state;
}

// Executes random operations, often before the previous one has finished, and compares the document with the expected
// state. Set QUILLMARK_SEED, QUILLMARK_SEEDS and QUILLMARK_STEPS for longer runs.
class RandomEditTest : public DocumentsTest {
protected:
    void SetUp() override
    {
        DocumentsTest::SetUp();
        createPdf("other.pdf", 3);
    }

    void begin(int seed)
    {
        _random.seed(unsigned(seed));
        _log = "seed " + std::to_string(seed);
        _name = QStringLiteral("%1.pdf").arg(seed);
        const auto addField = [](rudu::PDFDoc& engine) { addWidget(engine, 1, {10, 110, 90, 130}, "Tx", "name"); };
        keepAllSteps();
        _doc = openTab(createPdf(_name, 3, addField));
        _cut = nullptr;
        forgetHistory();
    }
    void end() { await(documents().removeContextDoc(_doc, true)); }

    void step()
    {
        switch (pick(30)) {
        case 0:
            saveFile();
            break;
        case 1:
            startAgain();
            break;
        case 2:
            deletePage();
            break;
        default:
            edit(pick(3) ? 1 : 1 + pick(5));
        }
        check();
    }

private:
    using Annotation = std::shared_ptr<IPdfAnnotation>;
    enum class Kind { Edit, Undo, Redo };
    struct EditOperation {
        std::string name;
        Kind kind = Kind::Edit;
        std::function<Task<>()> execute; // empty if the operation is not possible now
    };

    void keepAllSteps() { program().settings_.maxHistoryStates.set(100'000); }
    void forgetHistory()
    {
        _history = {std::nullopt};
        _now = 0;
    }
    void note(const std::string& what) { _log += "\n  " + what; }

    // Each state in the history must look the same whenever undo or redo returns to it. States that were skipped while
    // several operations were pending are recorded on the first visit.
    void check()
    {
        const State state = stateOf(*_doc);
        auto& expected = _history.at(_now);
        if (expected && !expected->isLike(state)) {
            ADD_FAILURE() << _log << "\n--- expected\n" << *expected << "--- found\n" << state;
        }
        expected = state;
    }

    void saveFile()
    {
        note("save");
        EXPECT_EQ(save(_doc), Response::Successful) << _log;
        EXPECT_FALSE(_doc->hasUnsavedChanges.value()) << _log;
        EXPECT_TRUE(stateOf(*read(_name)).isLike(stateOf(*_doc))) << _log;
    }

    void startAgain()
    {
        const bool isCrash = pick(2) == 0;
        note(isCrash ? "crash" : "restart");
        const State state = stateOf(*_doc);
        const bool isChanged = _doc->hasUnsavedChanges.value();
        await(isCrash ? _doc->saveScratch() : documents().suspend());
        restart();
        keepAllSteps();
        ASSERT_EQ(documents().tabbedDocs().count(), 1) << _log;
        _doc = documents().tabbedDocs().at(0);
        _cut = nullptr;
        await(documents().selectDocument(_doc->docId));
        if (isChanged || !isCrash) // after a crash, an unchanged document may count as changed
            EXPECT_EQ(_doc->hasUnsavedChanges.value(), isChanged) << _log;
        forgetHistory();
        _history[0] = state;
    }

    void deletePage()
    {
        const quint32 page = anyPage();
        const bool isLast = _doc->pageCount.value() == 1;
        note(isLast ? "burn annotations in" : "delete page " + std::to_string(page));
        await(isLast ? _doc->flattenAnnotations(false) : _doc->deletePages(PagesDeleteArgs({page})));
        forgetHistory();
    }

    void edit(int count)
    {
        std::vector<EditOperation> operations;
        while (int(operations.size()) < count)
            if (auto operation = randomOperation(); operation.execute) {
                note(operation.name + (count > 1 ? ", at once" : ""));
                operations.push_back(std::move(operation));
            }
        std::vector<Task<>> tasks;
        for (const EditOperation& operation : operations)
            tasks.push_back(operation.execute());
        for (int i = 0; i < count; ++i) {
            try {
                await(tasks[i]);
            } catch (const std::exception& failure) {
                // An undo that was started just before may have removed the target of the operation.
                EXPECT_GT(count, 1) << failure.what() << '\n' << _log;
                continue;
            }
            if (operations[i].kind == Kind::Edit) {
                _history.resize(++_now);
                _history.emplace_back();
            } else if (operations[i].kind == Kind::Undo)
                _now -= _now > 0;
            else
                _now += _now + 1 < _history.size();
        }
    }

    int pick(int count) { return int(_random() % unsigned(count)); }
    QString anyText() { return QString::number(_random() % 1000); }
    quint32 anyPage() { return quint32(1 + pick(int(_doc->pageCount.value()))); }
    Annotation anyAnnotation(const AnnotationSearchQuery& query)
    {
        const auto items = _doc->getPage(anyPage())->searchAnnotations(query);
        return items.empty() ? nullptr : items[std::size_t(pick(int(items.size())))];
    }

    EditOperation randomOperation()
    {
        const auto doc = _doc;
        if (pick(3) == 0)
            return {"undo", Kind::Undo, [=] { return doc->undo(); }};
        if (pick(4) == 0)
            return {"redo", Kind::Redo, [=] { return doc->redo(); }};
        switch (pick(4)) {
        case 0:
            return randomPageEdit();
        case 1:
            return pick(2) ? randomBookmarkEdit() : randomFieldEdit();
        case 2:
            return randomAnnotationEdit();
        default:
            const auto record = anyRecord(doc->getPage(anyPage()));
            return {"add", Kind::Edit, [=]() -> Task<> { co_await doc->addAnnotation(record); }};
        }
    }

    EditOperation randomPageEdit()
    {
        const auto doc = _doc;
        const quint32 page = anyPage();
        const bool isLong = doc->pageCount.value() > 8;
        const auto white = ColorComponents(0xFFFFFFFF);
        const std::vector<EditOperation> operations = {
            {"turn", Kind::Edit, [=] { return turn(*doc, page); }},
            {"swap pages", Kind::Edit, [=] { return doc->reorderPages(PagesReorderArgs({1, 2}, {2, 1})); }},
            {"new page", Kind::Edit,
                [=] { return doc->createPages(PagesAddArgs(page, 1, PaperSize(Dimensions(150, 250)), white)); }},
            {"duplicate", Kind::Edit, [=] { return doc->duplicatePages(PagesDuplicateArgs({page}, page)); }},
            {"import", Kind::Edit, [=, this] { return doc->importPages(page, {1, 2}, read("other.pdf")); }},
        };
        const int first = doc->pageCount.value() > 1 ? 0 : 2;
        return isLong ? operations.front() : operations[std::size_t(first + pick(int(operations.size()) - first))];
    }

    EditOperation randomBookmarkEdit()
    {
        const auto doc = _doc;
        const auto all = doc->searchBookmarks(nullptr);
        if (!all.empty() && pick(2)) {
            const auto renamed = std::make_shared<DataBookmark>(all.back());
            renamed->setTitle(anyText());
            return {"rename bookmark", Kind::Edit,
                [=] { return doc->updateBookmark(renamed->associatedBookmark(), renamed); }};
        }
        const auto bookmark = std::make_shared<DataBookmark>();
        bookmark->setTitle(anyText());
        bookmark->setTargetPage(doc->getPage(anyPage()));
        bookmark->setParent(all.empty() || pick(2) ? nullptr : all.front());
        return {"bookmark", Kind::Edit, [=]() -> Task<> { co_await doc->addBookmark(bookmark); }};
    }

    EditOperation randomFieldEdit()
    {
        const auto doc = _doc;
        const auto field = std::dynamic_pointer_cast<IPdfWidgetTextBox>(
            anyAnnotation(AnnotationSearchQuery().isAny({PdfAnnotationType::WidgetTextBox})));
        if (!field)
            return {};
        return {"fill in", Kind::Edit, [=, text = anyText()] { return doc->updateTextBox(field, text); }};
    }

    EditOperation randomAnnotationEdit()
    {
        const auto doc = _doc;
        const auto item = anyAnnotation(AnnotationSearchQuery().isMarkup());
        if (!item)
            return {};
        const quint32 page = anyPage();
        const auto way = Matrix2D::createTranslation({pick(9) + 1.0, pick(9) - 4.0});
        const std::vector<EditOperation> operations = {
            {"comment", Kind::Edit, [=, text = anyText()] { return doc->updateAnnotationContents(item, text); }},
            {"move", Kind::Edit, [=] { return doc->transformElements({item}, way); }},
            {"move to a page", Kind::Edit, [=] { return doc->moveElements({item}, page, {3, 4}); }},
            {"delete", Kind::Edit, [=, this] { return doc->deleteElements({_cut = item}); }},
            {"paste", Kind::Edit, paste(_cut ? _cut : item, page)},
            {"clear a page", Kind::Edit, [=] { return doc->clearAnnotations(page); }},
        };
        return operations[std::size_t(pick(int(operations.size())))];
    }

    std::function<Task<>()> paste(const Annotation& item, quint32 page)
    {
        const auto copy = DataPageElementBase::createCopy(item, true);
        copy->setPage(_doc->getPage(page));
        const std::vector<std::shared_ptr<DataPageElementBase>> copies{copy};
        return [doc = _doc, copies]() -> Task<> { co_await doc->pasteElements(copies); };
    }

    std::shared_ptr<DataMarkupBase> anyRecord(const std::shared_ptr<IPdfPage>& page)
    {
        const double x = 10 + pick(70);
        const double y = 10 + pick(70);
        const ColorComponents color(0xFF000000 | _random() % 0xFFFFFF);
        const Rectangle2D box(x, y, x + 20, y + 20);
        switch (pick(6)) {
        case 0:
            return DataRectangle::createNew(page, box, 2, color, 0);
        case 1:
            return DataLine::createNew(
                page, Line2D({x, y}, {x + 20, y + 10}), LineEndStyle::None, LineEndStyle::None, 2, color, 0);
        case 2:
            return DataFreeText::createNew(page, anyText(), box, 10, color);
        case 3: {
            const auto note = std::make_shared<DataNote>();
            note->setPage(page);
            note->setBounds(box);
            return note;
        }
        default: {
            const auto ink = std::make_shared<DataPath>();
            ink->setPage(page);
            ink->setBounds(box);
            ink->setStrokeColor(color);
            ink->setStrokeThickness(2);
            const Polygon2D line({{x + 2, y + 2}, {x + 10, y + 18}, {x + 18, y + 2}});
            ink->setInkPaths(PathGeometry2D(PathFigure2D::createPolygon(line, false)));
            ink->setAppearance(DataAppearance::from(*ink));
            return ink;
        }
        }
    }

    std::mt19937 _random;
    std::string _log;
    QString _name;
    Doc _doc;
    Annotation _cut; // the annotation that was deleted last
    std::vector<std::optional<State>> _history;
    std::size_t _now = 0;
};

int setting(const char* name, int otherwise)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

TEST_F(RandomEditTest, randomEditsKeepDocumentConsistent)
{
    const int first = setting("QUILLMARK_SEED", 1);
    const int count = setting("QUILLMARK_SEEDS", 4);
    const int steps = setting("QUILLMARK_STEPS", 60);
    for (int seed = first; seed < first + count && !HasFailure(); ++seed) {
        begin(seed);
        for (int i = 0; i < steps && !HasFailure(); ++i)
            step();
        end();
    }
}

} // namespace
