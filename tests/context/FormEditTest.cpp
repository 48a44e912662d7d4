#include <document/SearchQueries.h>
#include <support/ContextFixture.h>
#include <support/Widgets.h>

namespace {

class FormEditTest : public ContextTest {
protected:
    template <class T> static std::shared_ptr<T> field(ContextDoc& doc, std::size_t index)
    {
        return std::dynamic_pointer_cast<T>(doc.getPage(1)->searchAnnotations(AnnotationSearchQuery()).at(index));
    }

    static void addFields(rudu::PDFDoc& engine)
    {
        constexpr int isRadio = 1 << 15;
        constexpr int isCombo = 1 << 17;
        const auto addButton = [&](const rudu::Obj& group, const char* state) {
            rudu::Annot button = addWidget(engine, 1, {10, 10, 20, 20}, "Btn", {}, isRadio, group);
            rudu::Obj states = button.obj().put("AP", rudu::NewDict()).put("N", rudu::NewDict());
            for (const char* const name : {state, "Off"})
                states.put(name, engine.createStream("0 0 10 10 re f")).put("BBox", Rectangle2D(0, 0, 10, 10));
        };
        const rudu::Obj colour = addParentField(engine, "Btn", "", isRadio); // some forms have fields without a name
        addButton(colour, "red");
        addButton(colour, "blue");
        addWidget(engine, 1, {10, 40, 90, 60}, "Tx", "name");
        rudu::Annot size = addWidget(engine, 1, {10, 70, 90, 90}, "Ch", "size", isCombo);
        size.obj().put("Opt", rudu::NewArray()).append(QStringLiteral("small"));
        addButton(addParentField(engine, "Btn", "", isRadio), "round");
        const rudu::Obj answer = addParentField(engine, "Btn", "answer"); // check boxes can exclude each other, too
        addButton(answer, "yes");
        addButton(answer, "no");
    }
};

TEST_F(FormEditTest, undoRestoresFieldValues)
{
    const auto doc = openNew(1, addFields);
    const auto red = field<IPdfWidgetRadioButton>(*doc, 0);
    const auto blue = field<IPdfWidgetRadioButton>(*doc, 1);
    const auto name = field<IPdfWidgetTextBox>(*doc, 2);
    const auto size = field<IPdfWidgetComboBox>(*doc, 3);
    await(doc->updateRadioButton(field<IPdfWidgetRadioButton>(*doc, 4), true)); // belongs to another group
    await(doc->updateRadioButton(red, true));
    await(doc->updateRadioButton(blue, true));
    await(doc->updateTextBox(name, "Jane"));
    await(doc->updateTextBox(name, "Joan"));
    await(doc->updateComboBox(size, {"small"}));
    EXPECT_EQ(size->selected().at(0), "small");
    await(doc->undo());
    EXPECT_TRUE(size->selected().empty());
    await(doc->undo());
    EXPECT_EQ(name->text(), "Jane");
    await(doc->undo());
    EXPECT_EQ(name->text(), "");
    await(doc->undo());
    EXPECT_TRUE(red->isSelected());
    EXPECT_FALSE(blue->isSelected());
    await(doc->undo());
    EXPECT_FALSE(red->isSelected());
    await(doc->undo());
    EXPECT_FALSE(doc->hasUnsavedChanges.value());

    const auto yes = field<IPdfWidgetCheckBox>(*doc, 5);
    const auto no = field<IPdfWidgetCheckBox>(*doc, 6);
    await(doc->updateCheckBox(yes, true));
    await(doc->updateCheckBox(no, true));
    EXPECT_FALSE(yes->isChecked());
    await(doc->undo());
    EXPECT_TRUE(yes->isChecked());
    EXPECT_FALSE(no->isChecked());
    await(doc->undo());
    EXPECT_FALSE(yes->isChecked());
}

TEST_F(FormEditTest, fieldChangeUpdatesAllItsPages)
{
    const auto doc = openNew(2, [](rudu::PDFDoc& engine) {
        const rudu::Obj name = addParentField(engine, "Tx", "name", 0);
        for (const int page : {1, 2})
            addWidget(engine, page, {10, 10, 90, 30}, "Tx", {}, 0, name);
    });
    std::set<quint32> changed;
    const auto subscription =
        doc->pageAppearanceChanged.subscribe([&](const auto& pages) { changed.insert(pages.begin(), pages.end()); });
    await(doc->updateTextBox(field<IPdfWidgetTextBox>(*doc, 0), "Jane"));
    EXPECT_EQ(changed, (std::set<quint32>{1, 2}));
}

TEST_F(FormEditTest, undoesBookmarkEditsExceptDeletion)
{
    const auto doc = openNew(2);
    const auto titles = [&] {
        QStringList titles;
        for (const auto& bookmark : doc->searchBookmarks(nullptr))
            titles += bookmark->title();
        return titles.join(' ').toStdString();
    };
    const auto record = std::make_shared<DataBookmark>();
    record->setTitle("one");
    record->setTargetPage(doc->getPage(2));
    const auto renamed = std::make_shared<DataBookmark>(await(doc->addBookmark(record)));
    renamed->setTitle("two");
    await(doc->updateBookmark(renamed->associatedBookmark(), renamed));
    EXPECT_EQ(titles(), "two");
    const auto listed = std::make_shared<DataBookmark>(doc->searchBookmarks(nullptr).front());
    await(doc->undo());
    EXPECT_EQ(titles(), "one");
    listed->setTitle("three");
    // `listed` was created with the title "two", which undo must not restore.
    await(doc->updateBookmark(listed->associatedBookmark(), listed));
    await(doc->undo());
    EXPECT_EQ(titles(), "one");
    await(doc->undo());
    EXPECT_EQ(titles(), "");
    await(doc->redo());
    EXPECT_EQ(titles(), "one");
    await(doc->deleteBookmark(doc->searchBookmarks(nullptr).front()));
    EXPECT_EQ(doc->changeCount.value(), 2u);
    EXPECT_EQ(titles(), "");
}

TEST_F(FormEditTest, redoRestoresBookmarkOrder)
{
    const auto doc = openNew(1);
    const auto titles = [&] {
        QString all;
        for (const auto& bookmark : doc->searchBookmarks(nullptr))
            all += bookmark->title();
        return all;
    };
    for (const char* const title : {"a", "b", "c"}) {
        const auto record = std::make_shared<DataBookmark>();
        record->setTitle(title);
        record->setTargetPage(doc->getPage(1));
        await(doc->addBookmark(record));
    }
    const QString before = titles(); // reading the titles also updates the index of each bookmark
    for (int step = 0; step < 2; ++step)
        await(doc->undo());
    for (int step = 0; step < 2; ++step)
        await(doc->redo());
    EXPECT_EQ(titles(), before);
}

TEST_F(FormEditTest, laterStepsFindRestoredBookmark)
{
    const auto doc = openNew(2);
    const auto record = [&](const char* title, const std::shared_ptr<IPdfBookmark>& parent) {
        const auto record = std::make_shared<DataBookmark>();
        record->setTitle(title);
        record->setParent(parent);
        record->setTargetPage(doc->getPage(2));
        return record;
    };
    const auto chapter = await(doc->addBookmark(record("chapter", nullptr)));
    await(doc->addBookmark(record("section", chapter)));
    const auto renamed = std::make_shared<DataBookmark>(chapter);
    renamed->setTitle("preface");
    await(doc->updateBookmark(chapter, renamed));

    for (int step = 0; step < 3; ++step)
        await(doc->undo());
    EXPECT_TRUE(doc->searchBookmarks(nullptr).empty());
    await(doc->saveScratch());
    for (int step = 0; step < 3; ++step)
        await(doc->redo());
    await(doc->saveToSourceAndRefresh());
    const auto saved = read("a.pdf");
    const auto row = saved->searchBookmarks(nullptr);
    ASSERT_EQ(row.size(), 1);
    EXPECT_EQ(row[0]->title(), "preface");
    const auto below = saved->searchBookmarks(row[0]);
    ASSERT_EQ(below.size(), 1);
    EXPECT_EQ(below[0]->title(), "section");
}

} // namespace
