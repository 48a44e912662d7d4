#include <engine/PDFDoc.h>
#include <QThread>
#include <support/Qpdf.h>

using namespace rudu;

namespace {

std::shared_ptr<PDFDoc> newDocument()
{
    auto document = PDFDoc::create();
    for (int i = 1; i <= 3; ++i)
        document->appendPage(document->createPage({0, 0, 10.0 * i, 100}));
    return document;
}

// Returns the outline as a text. "a(b c) d" has two top-level entries, the first with two children.
QString outline(const PDFDoc& document, const Bookmark& parent = {}, int depth = 0)
{
    QStringList texts;
    for (const Bookmark& bookmark : document.bookmarks(parent)) {
        const QString below = depth < 5 ? outline(document, bookmark, depth + 1) : QString();
        texts += bookmark.title() + (below.isEmpty() ? below : '(' + below + ')');
    }
    return texts.join(' ');
}

} // namespace

TEST(Outline, bookmarksAreInsertedAtTheGivenIndex)
{
    const auto document = newDocument();
    const Bookmark b = document->addBookmark("b");
    document->addBookmark("d", {}, 99);
    document->addBookmark("a", {}, 0);
    document->addBookmark("c", {}, 2);
    document->addBookmark("y", b);
    document->addBookmark("x", b, 0);
    EXPECT_EQ(outline(*document), "a b(x y) c d");

    const auto again = PDFDoc::open(document->saveToBuffer());
    EXPECT_EQ(outline(*again), "a b(x y) c d");
    EXPECT_EQ(again->catalog().find("Outlines").find("Count").asInt(), 6);
    again->bookmarks().at(3).remove();
    again->bookmarks().at(1).remove();
    again->bookmarks().at(0).remove();
    EXPECT_EQ(outline(*again), "c");
    again->bookmarks().at(0).remove();
    EXPECT_EQ(outline(*again), "");
    again->addBookmark("new");
    EXPECT_EQ(outline(*again), "new");
    EXPECT_EQ(again->catalog().find("Outlines").find("Count").asInt(), 1);
    qpdf::expectValid(again->saveToBuffer());
}

TEST(Outline, savingALongOutlineDoesNotOverflowTheStack)
{
    constexpr int count = 20'000;
    QByteArray file = "%PDF-1.7\n"
                      "1 0 obj <</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>> endobj\n"
                      "2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
                      "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>> endobj\n"
                      "4 0 obj <</First 5 0 R>> endobj\n";
    for (int number = 5; number < 5 + count; ++number)
        file += QByteArray::number(number) + " 0 obj <</Next " + QByteArray::number(number + 1) + " 0 R>> endobj\n";
    file += "trailer <</Root 1 0 R>>\n";
    QByteArray saved;
    const std::unique_ptr<QThread> thread(QThread::create([&] { saved = PDFDoc::open(file)->saveToBuffer(); }));
    thread->setStackSize(1 << 20);
    thread->start();
    thread->wait();
    EXPECT_EQ(PDFDoc::open(saved)->bookmarks().size(), std::size_t(count));
}

TEST(Outline, cyclesInAnOutlineAreIgnored)
{
    const auto document = newDocument();
    Bookmark a = document->addBookmark("a");
    const Bookmark b = document->addBookmark("b");
    b.obj().put("Next", a.obj());
    a.obj().put("First", a.obj());
    EXPECT_EQ(outline(*document), "a b");
}

TEST(Outline, bookmarksOfRemovedPagesAreRemoved)
{
    const auto document = newDocument();
    const auto add = [&](const char* title, int page, const Bookmark& parent = {}) {
        Bookmark bookmark = document->addBookmark(title, parent);
        if (page > 0)
            bookmark.setTargetPage(document->page(page));
        return bookmark;
    };
    add("text", 0); // an entry without a destination, such as a separator
    add("first", 1);
    const Bookmark chapter = add("chapter", 2);
    add("second", 2, chapter);
    add("third", 3, chapter);
    add("part", 2, add("group", 0, add("secret", 2)));
    document->removeBookmarksOf({2});
    EXPECT_EQ(outline(*document), "text first chapter(third)");
    EXPECT_FALSE(chapter.action().isValid()); // other programs fail on a destination on a deleted page
    EXPECT_EQ(document->catalog().find("Outlines").find("Count").asInt(), 4);
    qpdf::expectValid(document->saveToBuffer());

    chapter.obj().put("First", chapter.obj()); // damaged: the entry is its own child
    document->removeBookmarksOf({1});
    EXPECT_EQ(document->bookmarks().size(), 2);
}

// Some programs write a page index as the destination. If a page was inserted before the destination, the index belongs
// to the new page. Deleting the new page must not delete the bookmark.
TEST(Outline, bookmarksWithAPageIndexAreKept)
{
    const auto document = newDocument();
    Obj place = document->addBookmark("second").obj().put("Dest", NewArray());
    place.append(1);
    place.append(Name{"Fit"});
    document->insertPage(2, document->createPage({0, 0, 100, 200}));
    document->removeBookmarksOf({2});
    EXPECT_EQ(outline(*document), "second");
}

TEST(Outline, namedDestinationsAndPageIndicesAreResolved)
{
    const auto document = newDocument();
    const Obj second = Destination::createXYZ(document->page(2), 5, 50, 1.5).obj();
    // A name tree with several branches, as in long documents.
    Obj names = document->catalog().put("Names", NewDict()).put("Dests", NewDict());
    Obj branches = names.put("Kids", NewArray());
    for (const char* name : {"c", "m"}) {
        Obj branch = branches.append(document->createObject(NewDict()));
        Obj limits = branch.put("Limits", NewArray());
        Obj entries = branch.put("Names", NewArray());
        limits.append(QByteArray(name));
        limits.append(QByteArray(name));
        entries.append(QByteArray(name));
        entries.append(second);
    }
    for (const char* name : {"z", "a", "d", "k", "b"})
        Action::createGoTo(name, Destination::createFit(document->page(3)));
    document->catalog().put("Dests", NewDict()).put("old", NewDict()).put("D", second);

    const auto again = PDFDoc::open(document->saveToBuffer());
    qpdf::expectValid(again->saveToBuffer());
    const auto pageOf = [&](const Value& place) { return Destination(again->createObject(place)).page().number(); };
    for (const char* name : {"a", "b", "d", "k", "z"})
        EXPECT_EQ(pageOf(QByteArray(name)), 3) << name;
    for (const char* name : {"c", "m"})
        EXPECT_EQ(pageOf(QByteArray(name)), 2) << name;
    EXPECT_EQ(pageOf(Name{"old"}), 2);
    EXPECT_EQ(pageOf(QByteArray("unknown")), 0);
    Obj byIndex = again->createObject(NewArray());
    byIndex.append(1);
    EXPECT_EQ(Destination(byIndex).page().number(), 2);
    const Destination xyz(again->createObject(QByteArray("c")));
    EXPECT_EQ(xyz.fit(), Destination::Fit::XYZ);
    EXPECT_EQ(xyz.obj().at(4).asNumber(), 1.5);
}

TEST(Outline, retargetingABookmarkKeepsTheSharedDestination)
{
    const auto document = newDocument();
    const Action action = Action::createGoTo("shared", Destination::createXYZ(document->page(1), 1, 2, 3));
    Bookmark moved = document->addBookmark("moved");
    Bookmark other = document->addBookmark("other");
    moved.setAction(action);
    other.setAction(action);
    moved.setTargetPage(document->page(3));
    EXPECT_EQ(moved.action().destination().page().number(), 3);
    EXPECT_EQ(moved.action().destination().obj().at(4).asNumber(), 3);
    EXPECT_EQ(other.action().destination().page().number(), 1);
}

TEST(Outline, onlyGoToAndUriActionsAreSupported)
{
    const auto document = newDocument();
    const auto linkTo = [&](const char* kind, const char* key, const Value& target) {
        Annot link = document->createAnnot(AnnotType::Link, {0, 0, 9, 9});
        Obj action = link.obj().put("A", NewDict());
        action.put("S", Name{kind});
        action.put(key, target);
        return link.action();
    };
    EXPECT_EQ(linkTo("URI", "URI", QByteArray("https://example.org/ü")).uri(), "https://example.org/ü");
    EXPECT_EQ(linkTo("GoTo", "D", Destination::createFit(document->page(2)).obj()).destination().page().number(), 2);
    for (const char* kind : {"JavaScript", "Launch", "GoToR"}) {
        const Action action = linkTo(kind, "D", Destination::createFit(document->page(2)).obj());
        EXPECT_EQ(action.type(), Action::Type::Other);
        EXPECT_FALSE(action.destination().isValid());
        EXPECT_EQ(action.uri(), "");
    }
    EXPECT_EQ(document->createAnnot(AnnotType::Link, {0, 0, 9, 9}).action().type(), Action::Type::None);
}
