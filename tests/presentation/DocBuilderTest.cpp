#include <platform/FileWrapper.h>
#include <presentation/builder/DocBuilderVM.h>
#include <presentation/dialogs/DocBuilderProgressFormViewModel.h>
#include <presentation/dialogs/PasswordPromptFormViewModel.h>
#include <support/Poppler.h>
#include <support/PresentationFixture.h>
#include <support/Qpdf.h>
#include <support/TextPdf.h>

namespace {

class DocBuilderTest : public PresentationTest {
protected:
    ~DocBuilderTest() override { await(builder->disposeAsync()); }

    std::shared_ptr<IFile> file(const QString& name, const QByteArray& content = {})
    {
        if (!content.isEmpty())
            write("cache/" + name, content);
        return makeShared<FileWrapper>(path("cache/" + name), StorageType::External);
    }
    // Creates a file whose pages contain the texts "a1", "a2", …
    std::shared_ptr<IFile> numbered(char letter, int pageCount)
    {
        std::vector<QByteArray> lines;
        for (int number = 1; number <= pageCount; ++number)
            lines.push_back(letter + QByteArray::number(number));
        return file(QString(QLatin1Char(letter)) + ".pdf", textPdf(lines));
    }
    // Returns the pages of the new document, and the blocks that are shown for them, such as "a1 a2 b2 | a1-2 b2".
    QString composition() const
    {
        const auto name = [](const auto& page) {
            return page->description().left(1) + QString::number(page->pageNumber());
        };
        QStringList all;
        for (const auto& page : builder->pages)
            all.push_back(name(page));
        QStringList blocks;
        QStringList inBlocks;
        for (const auto& block : builder->arrangements) {
            blocks.push_back(block->fileName().left(1) + block->includedPagesFilterString());
            for (const auto& page : block->filteredPages())
                inBlocks.push_back(name(page));
        }
        EXPECT_EQ(all, inBlocks);
        return all.join(' ') + " | " + blocks.join(' ');
    }
    std::vector<std::shared_ptr<IThumbVM>> pagesAt(std::initializer_list<int> places) const
    {
        std::vector<std::shared_ptr<IThumbVM>> chosen;
        for (const int place : places)
            chosen.push_back(builder->pages.at(place));
        return chosen;
    }
    std::shared_ptr<ContextDoc> openTab(const std::shared_ptr<IFile>& source)
    {
        await(context().files().open(UserFile::create(source)));
        return context().documents().selectedContextDoc().value();
    }
    static void writeOn(ContextDoc& tab, quint32 page)
    {
        await(tab.addAnnotation(DataRectangle::createNew(tab.getPage(page), {10, 10, 50, 50}, 2, 0xFFFF0000, 0)));
    }
    std::vector<int> pagesWithInk() const
    {
        std::vector<int> places;
        for (int place = 0; place < builder->pages.count(); ++place)
            if (std::static_pointer_cast<DocBuilderPageVM>(builder->pages.at(place))->page->hasAnnotations())
                places.push_back(place);
        return places;
    }
    // Moves a page as the thumbnail view does.
    void dragPage(int from, int to)
    {
        const auto before = builder->pages.items();
        builder->pages.move(from, to);
        builder->commandPageReorder.execute({before, builder->pages.items()});
    }
    template <class T> std::shared_ptr<T> dialog()
    {
        EXPECT_TRUE(waitUntil([&] { return std::dynamic_pointer_cast<T>(main.modal().current().value()); }));
        return std::dynamic_pointer_cast<T>(main.modal().current().value());
    }

    const std::shared_ptr<DocBuilderVM> builder = makeShared<DocBuilderVM>(presentation);
};

} // namespace

TEST(DocBuilderArrangement, parsesPageRanges)
{
    struct {
        const char* written;
        std::vector<int> pages;
        const char* shown;
    } const cases[] = {
        {"8-20", {8, 9, 10}, "8-10"},
        {"15", {10}, "10"},
        {"5,1-3", {5, 1, 2, 3}, "5,1-3"},
        {"1-3,2", {1, 2, 3, 2}, "1-3,2"},
        {"1–3; 2", {1, 2, 3, 2}, "1-3,2"},
        {"2 - 4", {2, 3, 4}, "2-4"},
        {"3-1", {1, 2, 3}, "1-3"},
        {"3-", {3}, "3"},
        {"3,2,1", {3, 2, 1}, "3,2,1"},
        {"1-4000000000", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, "1-10"},
        {"abc, 0,,", {}, "No Pages Selected"},
    };
    for (const auto& [written, pages, shown] : cases) {
        const auto numbers = DocBuilderArrangementVM::extractPageNumbersFromFilterString(written, 10);
        EXPECT_EQ(numbers, pages) << written;
        EXPECT_EQ(DocBuilderArrangementVM::createFilterStringFromPageNumbers(numbers), shown) << written;
    }
}

TEST_F(DocBuilderTest, blocksAndPagesStaySynchronized)
{
    await(builder->addFiles({numbered('a', 2), numbered('b', 3)}));
    EXPECT_EQ(composition(), "a1 a2 b1 b2 b3 | a1-2 b1-3");
    const std::weak_ptr closed = builder->arrangements.at(0)->source->pdf;
    const std::weak_ptr kept = builder->arrangements.at(1)->source->pdf;

    dragPage(2, 0);
    EXPECT_EQ(composition(), "b1 a1 a2 b2 b3 | b1 a1-2 b2-3");
    dragPage(0, 2);
    EXPECT_EQ(composition(), "a1 a2 b1 b2 b3 | a1-2 b1-3");
    builder->commandDuplicatePages.execute(pagesAt({3, 0}));
    EXPECT_EQ(composition(), "a1 a2 b1 b2 a1 b2 b3 | a1-2 b1-2 a1 b2-3");

    const auto before = builder->arrangements.items();
    builder->arrangements.move(3, 0);
    builder->commandArrangementReorder.execute({before, builder->arrangements.items()});
    EXPECT_EQ(composition(), "b2 b3 a1 a2 b1 b2 a1 | b2-3 a1-2 b1-2 a1");

    builder->commandRotatePages.execute({pagesAt({3}), RotationDirection::CounterClockwise});
    builder->arrangements.at(1)->setIncludedPagesFilterString("2,1,2");
    EXPECT_EQ(composition(), "b2 b3 a2 a1 a2 b1 b2 a1 | b2-3 a2,1-2 b1-2 a1");
    EXPECT_EQ(builder->pages.at(4)->rotation(), PageRotation::Clockwise270);
    EXPECT_EQ(builder->pages.at(3)->rotation(), PageRotation::None);

    builder->commandDeleteArrangement.execute(builder->arrangements.at(1));
    EXPECT_FALSE(closed.lock()->isDisposed()) << "another block still uses the file";
    builder->commandDiscardPages.execute(pagesAt({4}));
    EXPECT_EQ(composition(), "b2 b3 b1 b2 | b2-3,1-2");
    EXPECT_TRUE(closed.expired() || closed.lock()->isDisposed());
    EXPECT_FALSE(kept.lock()->isDisposed());
}

TEST_F(DocBuilderTest, filesThatCannotBeOpenedAreNamedAndTheOthersAdded)
{
    const auto secret = file("s.pdf", qpdf::encrypted(textPdf({"s1"}), "word", "owner"));
    const auto adding =
        builder->addFiles({numbered('a', 1), file("broken.pdf", "no document"), secret, numbered('b', 1)});
    dialog<PasswordPromptFormViewModel>()->commandCancel.execute();
    await(adding);
    EXPECT_EQ(composition(), "a1 b1 | a1 b1");
    ASSERT_EQ(dialogs->shown.size(), 1U);
    EXPECT_TRUE(dialogs->shown[0].contains("broken.pdf")) << dialogs->shown[0].toStdString();
    EXPECT_FALSE(dialogs->shown[0].contains("s.pdf")) << "the user has canceled this file";

    const auto again = builder->addFiles({secret});
    const auto prompt = dialog<PasswordPromptFormViewModel>();
    EXPECT_EQ(prompt->title(), "S.PDF IS PROTECTED");
    prompt->setPassword("word");
    prompt->commandUnlock.execute();
    await(again);
    EXPECT_EQ(composition(), "a1 b1 s1 | a1 b1 s1");
    const auto thumbnails = await(storage->temporaryStore()->createOrOpenDirectory("DocumentBuilderThumbs"));
    EXPECT_EQ(await(thumbnails->getItems()).size(), 2U) << "thumbnails of protected files must not be on the disk";
}

TEST_F(DocBuilderTest, refreshIncludesLaterEdits)
{
    const auto source = numbered('a', 3);
    const auto tab = openTab(source);
    await(builder->addFiles({source, numbered('b', 3)}));
    await(builder->addCopy(numbered('c', 3), tab));
    builder->arrangements.at(1)->setIncludedPagesFilterString("2");
    dragPage(3, 2);
    builder->commandRotatePages.execute({pagesAt({1}), RotationDirection::Clockwise});
    ASSERT_EQ(composition(), "a1 a2 b2 a3 c1 c2 c3 | a1-2 b2 a3 c1-3");
    const auto before = builder->pages.items();
    const std::weak_ptr outdated = builder->arrangements.at(0)->source->pdf;
    const auto untouched = builder->arrangements.at(1)->source;

    const auto writing =
        tab->addAnnotation(DataRectangle::createNew(tab->getPage(2), {10, 10, 50, 50}, 2, 0xFFFF0000, 0));
    await(builder->refresh()); // must wait until the annotation is added
    EXPECT_EQ(pagesWithInk(), (std::vector{1, 5}));
    EXPECT_EQ(builder->pages.items(), before) << "the thumbnails must be kept, because they may be selected or dragged";
    EXPECT_EQ(builder->pages.at(1)->rotation(), PageRotation::Clockwise90);
    EXPECT_TRUE(outdated.expired() || outdated.lock()->isDisposed());
    EXPECT_EQ(builder->arrangements.at(1)->source, untouched);
    const auto renewed = builder->arrangements.at(0)->source;
    await(builder->refresh());
    EXPECT_EQ(builder->arrangements.at(0)->source, renewed) << "the file has not changed since";
}

TEST_F(DocBuilderTest, refreshAddsNewPagesIfAllWereIncluded)
{
    const auto source = numbered('a', 3);
    const auto tab = openTab(source);
    await(builder->addFiles({source, numbered('b', 1)}));
    dragPage(3, 1);
    ASSERT_EQ(composition(), "a1 b1 a2 a3 | a1 b1 a2-3");
    await(tab->duplicatePages(PagesDuplicateArgs({3}, 4)));
    await(builder->refresh());
    EXPECT_EQ(composition(), "a1 b1 a2 a3 a4 | a1 b1 a2-4");
    await(tab->deletePages(PagesDeleteArgs({1, 2})));
    await(builder->refresh());
    EXPECT_EQ(composition(), "a1 b1 a2 | a1 b1 a2");

    builder->commandDiscardPages.execute(pagesAt({0}));
    await(tab->deletePages(PagesDeleteArgs({1})));
    await(builder->refresh());
    EXPECT_EQ(composition(), "b1 a2 | b1 a2") << "only the user removes pages of a partly included file";
}

TEST_F(DocBuilderTest, refreshUsesTheSavedFileAfterItsTabWasClosed)
{
    const auto source = numbered('a', 1);
    const auto other = numbered('b', 1);
    const auto note = createDocument(1);
    await(builder->addFiles({source, other}));
    await(builder->addCopy(numbered('c', 1), note));
    const auto close = [&](const std::shared_ptr<ContextDoc>& tab) {
        await(context().documents().removeContextDoc(tab, /*forceClose=*/true));
    };
    const auto discarded = openTab(other);
    writeOn(*discarded, 1);
    await(builder->refresh());
    writeOn(*discarded, 1);
    close(discarded);
    const auto saved = openTab(source);
    writeOn(*saved, 1);
    writeOn(*note, 1);
    await(context().documents().saveDocument(saved));
    writeOn(*saved, 1);
    storage->pick = file("note.pdf", "an empty one");
    await(context().documents().saveDocument(note));
    close(saved);
    close(note);
    await(builder->refresh());
    EXPECT_EQ(pagesWithInk(), (std::vector{0, 1, 2}));
}

TEST_F(DocBuilderTest, missingFileDoesNotPreventMergingOthers)
{
    const auto source = numbered('a', 1);
    const auto other = numbered('b', 1);
    await(builder->addFiles({source, other}));
    const auto saved = openTab(source);
    writeOn(*saved, 1);
    await(context().documents().saveDocument(saved));
    await(context().documents().removeContextDoc(saved));
    await(source->remove(true));
    writeOn(*openTab(other), 1);

    storage->pick = file("new.pdf", "the old one");
    dialogs->answers = {false};
    builder->commandBuildDocument.execute();
    ASSERT_TRUE(waitUntil([&] { return builder->commandBuildDocument.isEnabled(); }));
    EXPECT_EQ(pagesWithInk(), (std::vector{1}));
    ASSERT_EQ(dialogs->shown.size(), 1U);
    EXPECT_TRUE(dialogs->shown[0].contains("a.pdf")) << dialogs->shown[0].toStdString();

    dialogs->answers = {true};
    builder->commandBuildDocument.execute();
    dialog<DocBuilderProgressFormViewModel>()->commandBuild.execute();
    ASSERT_TRUE(waitUntil([&] { return !builder->hasArrangement(); }));
    EXPECT_EQ(poppler::text(read("cache/new.pdf")), "a1 b1");
}

TEST_F(DocBuilderTest, discardingThePagesCancelsTheCreation)
{
    await(builder->addFiles({numbered('a', 1)}));
    storage->pick = file("new.pdf", "the old one");
    const auto tab = openTab(file("a.pdf"));
    auto slow = await(tab->lockEdits());
    builder->commandBuildDocument.execute();
    const auto adding = builder->addFiles({file("a.pdf")});
    dialogs->answers = {true};
    await(builder->confirmDiscard());
    slow.release();
    await(adding);
    waitForWork();
    EXPECT_FALSE(builder->hasArrangement());
    EXPECT_EQ(storage->suggestedName, "") << "the user must not be asked for a file name";
}

TEST_F(DocBuilderTest, closedTabRequiresThePasswordAgain)
{
    const auto secret = file("s.pdf", qpdf::encrypted(textPdf({"s1"}), "word", "owner"));
    const auto tab = openTab(secret);
    await(context().documents().unlockDocument(tab, "word"));
    await(builder->addFiles({secret}));
    writeOn(*tab, 1);
    await(builder->refresh());
    EXPECT_EQ(pagesWithInk(), (std::vector{0}));

    writeOn(*tab, 1);
    await(context().documents().saveDocument(tab));
    await(context().documents().removeContextDoc(tab));
    storage->pick = file("new.pdf", "the old one");
    builder->commandBuildDocument.execute();
    dialog<PasswordPromptFormViewModel>()->commandCancel.execute();
    EXPECT_TRUE(waitUntil([&] { return builder->commandBuildDocument.isEnabled(); }))
        << "without the password, the document would lack the last stroke";
}

TEST_F(DocBuilderTest, createdFileMatchesTheArrangement)
{
    await(builder->addFiles({numbered('a', 3), numbered('b', 1)}));
    dragPage(3, 1);
    builder->commandRotatePages.execute({pagesAt({2}), RotationDirection::Clockwise});
    ASSERT_EQ(composition(), "a1 b1 a2 a3 | a1 b1 a2-3");

    storage->pick = file("new.pdf", "the old one");
    builder->commandBuildDocument.execute();
    const auto cancelled = dialog<DocBuilderProgressFormViewModel>();
    cancelled->commandCancel.execute(); // before the build starts, because a fast computer might finish it too soon
    cancelled->commandBuild.execute();
    ASSERT_TRUE(waitUntil([&] { return builder->commandBuildDocument.isEnabled(); }));
    EXPECT_EQ(read("cache/new.pdf"), "the old one");
    EXPECT_EQ(composition(), "a1 b1 a2 a3 | a1 b1 a2-3");

    builder->commandBuildDocument.execute();
    dialog<DocBuilderProgressFormViewModel>()->commandBuild.execute();
    const auto opened = [&] { return context().documents().selectedContextDoc().value(); };
    ASSERT_TRUE(waitUntil([&] { return opened() && opened()->pageCount.value() == 4; }));
    EXPECT_FALSE(builder->hasArrangement());
    EXPECT_FALSE(builder->commandBuildDocument.isEnabled());
    const auto built = read("cache/new.pdf");
    qpdf::expectValid(built);
    EXPECT_EQ(poppler::text(built), "a1 b1 a2 a3");
    EXPECT_EQ(opened()->getPage(3)->rotation(), PageRotation::Clockwise90);
    EXPECT_EQ(opened()->getPage(1)->document()->title(), "new"); // the file name, because the user has entered no title
}
