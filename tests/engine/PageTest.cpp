#include <engine/Field.h>
#include <engine/PageImport.h>
#include <framework/ReplaceFile.h>
#include <support/Qpdf.h>

#include <numeric>

using namespace rudu;

namespace {

Page addPage(PDFDoc& document, double width)
{
    Page page = document.createPage({0, 0, width, 100});
    document.appendPage(page);
    return page;
}

// Creates pages that are 1, 2, 3, … points wide.
std::shared_ptr<PDFDoc> newDocument(int pageCount)
{
    auto document = PDFDoc::create();
    for (int i = 1; i <= pageCount; ++i)
        addPage(*document, i);
    return document;
}

std::vector<int> order(const PDFDoc& document)
{
    std::vector<int> widths;
    for (int i = 1; i <= document.pageCount(); ++i)
        widths.push_back(int(document.page(i).mediaBox().width()));
    return widths;
}

void linkTo(Page page, const Page& target)
{
    Annot link = page.obj().document()->createAnnot(AnnotType::Link, {0, 0, 5, 5});
    link.obj().put("Dest", Destination::createFit(target).obj());
    page.appendAnnot(link);
}

// Adds a text field to the page. Without a name, adds another widget to the field `parent` instead.
Annot addTextField(Page page, const QString& name, const Obj& parent = {})
{
    PDFDoc& document = *page.obj().document();
    Annot widget = document.createAnnot(AnnotType::Widget, {10, 10, 90, 30});
    if (!name.isNull()) {
        widget.obj().put("T", name);
        widget.obj().put("FT", Name{"Tx"});
    }
    Obj form = document.catalog().find("AcroForm");
    if (!form)
        form = document.catalog().put("AcroForm", NewDict());
    if (parent) {
        widget.obj().put("Parent", parent);
        parent.find("Kids").append(widget.obj());
    } else {
        (form.find("Fields") ? form.find("Fields") : form.put("Fields", NewArray())).append(widget.obj());
    }
    page.appendAnnot(widget);
    return widget;
}

std::vector<QString> fieldNames(const PDFDoc& document)
{
    std::vector<QString> names;
    for (const Field& field : document.fields())
        names.push_back(field.name());
    return names;
}

} // namespace

TEST(Page, tabOrderOfFieldsFollowsThePageSettings)
{
    const auto document = newDocument(1);
    Page page = document->page(1);
    page.setMediaBox({0, 0, 100, 100});
    const auto add = [&](const char* name, const Rectangle2D& place) {
        addTextField(page, QString::fromLatin1(name)).setBounds(place);
    };
    add("d", {10, 10, 40, 20});
    add("b", {50, 40, 90, 89}); // as high as several lines, next to a and c
    add("c", {10, 50, 40, 60});
    add("a", {10, 70, 40, 90});

    // In the structure tree, a and d are below the first element, and b is missing.
    Obj root = document->catalog().put("StructTreeRoot", document->createObject(NewDict()));
    Obj numbers = root.put("ParentTree", NewDict()).put("Nums", NewArray());
    const auto addElement = [&](Obj parent, int field) {
        Obj element = document->createObject(NewDict());
        element.put("P", parent);
        (parent.find("K") ? parent.find("K") : parent.put("K", NewArray())).append(element);
        if (field >= 0) {
            numbers.append(field);
            numbers.append(element);
            page.annot(field).obj().put("StructParent", field);
        }
        return element;
    };
    const Obj section = addElement(root, -1);
    addElement(section, 3);
    addElement(section, 0);
    addElement(root, 2);

    struct Case {
        const char* tabs;
        PageRotation turn;
        const char* direction;
        const char* order;
    };
    for (const auto& [tabs, turn, direction, order] :
        {Case{"", PageRotation::None, "L2R", "dbca"}, {"R", PageRotation::None, "L2R", "abcd"},
            {"R", PageRotation::None, "R2L", "bacd"}, {"R", PageRotation::Clockwise90, "L2R", "dcab"},
            {"C", PageRotation::None, "L2R", "acdb"}, {"S", PageRotation::None, "L2R", "adcb"}}) {
        page.obj().put("Tabs", Name{tabs});
        page.setRotation(turn);
        document->catalog().put("ViewerPreferences", NewDict()).put("Direction", Name{direction});
        QString names;
        for (const Annot& field : page.fields())
            names += field.field().name();
        EXPECT_EQ(names, order) << tabs << int(turn) << direction;
    }
}

// Some programs use the same /Annots array for several pages.
TEST(Page, pagesThatShareAnAnnotationListAreEditedSeparately)
{
    const auto made = newDocument(2);
    const Obj list = made->createObject(NewArray());
    for (int number = 1; number <= 2; ++number)
        made->page(number).obj().put("Annots", list);
    const QByteArray file = made->saveToBuffer();
    const auto document = PDFDoc::open(file);
    linkTo(document->page(1), document->page(2));
    const QByteArray saved = document->saveToBuffer();
    EXPECT_TRUE(saved.startsWith(file));
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(again->page(1).annotCount(), 1);
    EXPECT_EQ(again->page(2).annotCount(), 0);
}

// Pages in a nested page tree inherit some entries from its nodes.
TEST(Page, movedPagesKeepInheritedAttributes)
{
    const auto made = PDFDoc::create();
    Obj root = made->catalog().find("Pages");
    for (const int size : {100, 200}) {
        Obj node = made->createObject(NewDict());
        node.put("Type", Name{"Pages"});
        node.put("Parent", root);
        node.put("MediaBox", Rectangle2D(0, 0, size, size));
        node.put("Rotate", size == 200 ? -90 : 0);
        node.put("Count", 2);
        Obj kids = node.put("Kids", NewArray());
        for (int i = 0; i < 2; ++i) {
            Obj page = made->createObject(NewDict());
            page.put("Type", Name{"Page"});
            page.put("Parent", node);
            kids.append(page);
        }
        root.find("Kids").append(node);
    }
    root.put("Count", 4);

    const auto document = PDFDoc::open(made->saveToBuffer());
    ASSERT_EQ(order(*document), (std::vector{100, 100, 200, 200}));
    const Page second = document->page(2);
    const Page third = document->page(3);
    document->reorderPages(2, {4, 2, 3});
    EXPECT_EQ(order(*document), (std::vector{100, 200, 100, 200}));
    EXPECT_EQ(second.number(), 3);
    EXPECT_EQ(third.number(), 4);
    document->removePage(1);

    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(order(*again), (std::vector{200, 100, 200}));
    EXPECT_EQ(again->page(1).rotation(), PageRotation::Clockwise270);
    EXPECT_EQ(again->page(2).rotation(), PageRotation::None);
}

TEST(Page, bookmarksAndLinksFollowReorderedPages)
{
    const auto made = newDocument(4);
    made->addBookmark("named").setAction(Action::createGoTo("id", Destination::createXYZ(made->page(2), 1, 2, 1.5)));
    made->addBookmark("direct").obj().put("Dest", Destination::createFit(made->page(4)).obj());
    linkTo(made->page(1), made->page(3));

    const auto document = PDFDoc::open(made->saveToBuffer());
    document->reorderPages(1, {4, 3, 2, 1});

    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    const auto targetWidth = [](const Action& action) { return action.destination().page().mediaBox().width(); };
    EXPECT_EQ(order(*again), (std::vector{4, 3, 2, 1}));
    EXPECT_EQ(targetWidth(again->bookmarks().at(0).action()), 2);
    EXPECT_EQ(targetWidth(again->bookmarks().at(1).action()), 4);
    EXPECT_EQ(targetWidth(again->page(4).annot(0).action()), 3);
}

TEST(Page, invalidPageNumbersAreRejected)
{
    const auto document = newDocument(3);
    const auto other = newDocument(1);
    EXPECT_THROW(document->page(0), ArgumentOutOfRangeError);
    EXPECT_THROW(document->page(4), ArgumentOutOfRangeError);
    EXPECT_THROW(document->removePage(4), ArgumentOutOfRangeError);
    EXPECT_THROW(document->insertPage(5, document->createPage({0, 0, 9, 9})), ArgumentOutOfRangeError);
    EXPECT_THROW(document->appendPage(document->page(1)), ArgumentError);
    EXPECT_THROW(document->appendPage(other->page(1)), ArgumentError);
    EXPECT_THROW(document->reorderPages(1, {1, 3}), ArgumentError);
    EXPECT_THROW(document->reorderPages(3, {3, 4}), ArgumentError);
    EXPECT_EQ(order(*document), (std::vector{1, 2, 3}));
}

TEST(Page, copyHasAnnotationsAndFieldsOfItsOwn)
{
    const auto document = newDocument(2);
    const Page original = document->page(1);
    Annot note = document->createAnnot(AnnotType::Text, {10, 40, 30, 60});
    note.setContents("original");
    note.refreshNoteAppearance();
    original.obj().document()->page(1).appendAnnot(note);
    Obj group = document->createObject(NewDict()); // one field with a widget on each page
    group.put("T", QStringLiteral("group"));
    group.put("FT", Name{"Tx"});
    group.put("Kids", NewArray());
    addTextField(original, "name");
    addTextField(original, {}, group);
    addTextField(document->page(2), {}, group);
    document->catalog().find("AcroForm").find("Fields").append(group);

    const Page copy = document->copyPage(original);
    document->appendPage(copy);
    copy.annot(0).setContents("copy");
    copy.annot(0).appearance().put("Matrix", Matrix2D{2, 0, 0, 2, 0, 0});
    copy.annot(1).field().setText("copy");
    copy.annot(2).field().setText("copy");

    const QByteArray saved = document->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(again->page(1).annot(0).contents(), "original");
    EXPECT_FALSE(again->page(1).annot(0).appearance().find("Matrix"));
    EXPECT_EQ(again->page(1).annot(1).field().text(), "");
    EXPECT_EQ(again->page(2).annot(0).field().text(), "");
    EXPECT_EQ(again->page(3).annot(2).field().text(), "copy");
    EXPECT_EQ(fieldNames(*again), (std::vector<QString>{"name", "group", "group", "name_2", "group_2"}));
}

// Radio buttons with the same name are one group, even if each of them is a field of its own.
TEST(Page, copyKeepsRadioButtonsOfOneNameTogether)
{
    const auto document = newDocument(1);
    for (int i = 0; i < 2; ++i) {
        Obj button = addTextField(document->page(1), "size").obj();
        button.put("FT", Name{"Btn"});
        button.put("Ff", 1 << 15);
    }
    const auto target = newDocument(1);
    target->importPages(*document, {1, 1}, false);
    EXPECT_EQ(fieldNames(*target), (std::vector<QString>{"size", "size", "size_2", "size_2"}));
}

TEST(Page, pageWithNestedWidgetsAndMissingObjectsIsCopied)
{
    const auto document = newDocument(1);
    const Page page = document->page(1);
    addTextField(page, "above");
    addTextField(page, "below");
    page.annot(1).obj().put("Parent", page.annot(0).obj());
    const Obj gone = document->createObject(NewDict());
    page.obj().find("Resources").put("Font", gone);
    const QByteArray file =
        document->saveToBuffer().replace(QByteArray::number(gone.number()) + " 0 obj\n<<>>\nendobj", "");
    const auto damaged = PDFDoc::open(file);
    damaged->appendPage(damaged->copyPage(damaged->page(1)));
    const auto again = PDFDoc::open(damaged->saveToBuffer());
    EXPECT_EQ(again->page(2).annotCount(), 2);
    EXPECT_EQ(again->page(2).annot(1).obj().find("Parent"), again->page(2).annot(0).obj());
}

// The copied page contains a font dictionary with a syntax error.
TEST(Page, copyKeepsReferencesToUnreadableObjects)
{
    const auto document = newDocument(1);
    Obj font = document->createObject(NewDict());
    font.put("BaseFont", Name{"Odd"});
    document->page(1).obj().find("Resources").put("Font", font);
    const QTemporaryDir folder;
    const QString path = folder.filePath("odd.pdf");
    replaceFile(path, document->saveToBuffer().replace("/BaseFont", " BaseFont"));

    const auto odd = PDFDoc::open(path);
    const Page copy = odd->copyPage(odd->page(1));
    odd->appendPage(copy);
    odd->saveChanges(path);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray content = file.readAll();
    const auto resourcesOf = [&](const Page& page) {
        const QString shown = QStringLiteral("--show-object=%1").arg(page.obj().number());
        const QByteArray text = qpdf::run(content, {shown}, false);
        return text.mid(text.indexOf("/Resources"));
    };
    EXPECT_TRUE(resourcesOf(copy).contains(" 0 R")) << resourcesOf(copy).toStdString();
    EXPECT_EQ(resourcesOf(copy), resourcesOf(odd->page(1)));
}

TEST(Page, importCopiesOnlyWhatBelongsToThePages)
{
    const auto source = newDocument(5);
    linkTo(source->page(2), source->page(4));
    linkTo(source->page(2), source->page(5));
    addTextField(source->page(4), "name");
    Annot signature = addTextField(source->page(4), "signature");
    signature.obj().put("FT", Name{"Sig"});
    signature.obj().put("V", NewDict()).put("Contents", QByteArray("of all that is in this file"));
    signature.setAppearance(source->createStream("0 0 10 10 re f"));
    const Bookmark chapter = source->addBookmark("chapter");
    chapter.obj()
        .document()
        ->addBookmark("section", chapter)
        .setAction(Action::createGoTo("section", Destination::createFit(source->page(4))));
    source->addBookmark("gone").setAction(Action::createGoTo("gone", Destination::createFit(source->page(5))));
    source->addBookmark("heading without children");

    const auto target = newDocument(1);
    addTextField(target->page(1), "name");
    PageImport import(source, target, {4, 2, 4});
    for (int i = 0; i < 3; ++i)
        target->appendPage(import.copyNext());
    import.finish();

    const QByteArray saved = target->saveToBuffer();
    qpdf::expectValid(saved);
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(order(*again), (std::vector{1, 4, 2, 4}));
    EXPECT_EQ(again->page(3).annot(0).action().destination().page().number(), 2);
    EXPECT_FALSE(again->page(3).annot(1).action().destination().isValid());
    EXPECT_EQ(fieldNames(*again), (std::vector<QString>{"name", "name_2", "name_3"}));
    EXPECT_FALSE(saved.contains("of all that is in this file"));
    EXPECT_EQ(again->page(4).annot(1).type(), AnnotType::Stamp);
    EXPECT_EQ(again->page(4).annot(1).appearance().streamData(), "0 0 10 10 re f");
    ASSERT_EQ(again->bookmarks().size(), 1U);
    EXPECT_EQ(again->bookmarks()[0].title(), "chapter");
    const std::vector<Bookmark> sections = again->bookmarks(again->bookmarks()[0]);
    ASSERT_EQ(sections.size(), 1U);
    EXPECT_EQ(sections[0].title(), "section");
    EXPECT_EQ(sections[0].action().destination().page().number(), 2);
    EXPECT_LT(saved.size(), 4000); // does not contain the pages that were not imported
}

// Many programs write one resource dictionary for all pages.
TEST(Page, sharedResourcesKeepOnlyImagesOfRemainingPages)
{
    const auto document = newDocument(3);
    Obj resources = document->createObject(NewDict());
    Obj parts = resources.put("XObject", NewDict());
    const auto add = [&](const char* name, const char* kind, const QByteArray& content) {
        Obj part = document->createStream(content);
        part.put("Subtype", Name{kind});
        part.put("Resources", resources);
        return parts.put(name, part);
    };
    const Obj mask = add("Mask", "Image", "");
    add("First", "Image", "").put("SMask", mask);
    add("Second", "Image", "");
    add("Logo", "Image", "");
    add("Frame", "Form", "/Logo Do /Second Do");
    const QByteArray contents[] = {"/First Do /Logo Do", "/Frame Do", "(a text \\( with) Tj /#4Cogo Do"};
    for (int number = 1; number <= 3; ++number) {
        document->page(number).obj().put("Resources", resources);
        document->page(number).obj().put("Contents", document->createStream(contents[number - 1]));
    }
    const auto namesOn = [](const Page& page) {
        const Obj shown = page.obj().find("Resources").find("XObject");
        std::set<QByteArray> names;
        for (const QByteArray& name : shown.keys())
            if (shown.find(name.constData()))
                names.insert(name);
        return names;
    };
    const auto target = newDocument(1);
    EXPECT_EQ(namesOn(target->importPages(*document, {1, 3}, false).front()),
        (std::set<QByteArray>{"First", "Logo", "Mask"}));
    document->removeResourcesOnlyUsedBy({1});
    EXPECT_EQ(namesOn(document->page(3)), (std::set<QByteArray>{"Frame", "Logo", "Second"}));
}

// Programs that add page numbers wrap the page content into a form XObject.
TEST(Page, sharedResourcesOfFormXObjectsKeepOnlyVisibleImages)
{
    const auto document = newDocument(2);
    std::vector<Obj> pictures;
    for (const QByteArray& content : {QByteArray("secret"), QByteArray("shown")})
        pictures.push_back(document->createStream(content));
    for (int number = 1; number <= 2; ++number) {
        Obj wrapped = document->createStream(number == 1 ? "/First Do" : "/Second Do");
        Obj list = wrapped.put("Resources", NewDict()).put("XObject", NewDict());
        list.put("First", pictures[0]);
        list.put("Second", pictures[1]);
        Obj page = document->page(number).obj();
        page.put("Resources", NewDict()).put("XObject", NewDict()).put("Whole", wrapped);
        page.put("Contents", document->createStream("/Whole Do"));
    }
    const auto target = newDocument(0);
    target->appendPage(target->importPages(*document, {2}, false).front());
    document->removeResourcesOnlyUsedBy({1});
    document->removePage(1);
    for (const auto& saved : {target, document}) {
        const auto again = PDFDoc::open(saved->saveToBuffer());
        const Obj page = again->page(1).obj();
        const Obj list = page.find("Resources").find("XObject").find("Whole").find("Resources").find("XObject");
        EXPECT_FALSE(list.find("First"));
        EXPECT_TRUE(list.find("Second"));
    }
}

TEST(Page, importKeepsCollapsedBookmarksAndWebLinks)
{
    const auto source = newDocument(1);
    const Bookmark part = source->addBookmark("part");
    Bookmark chapter = source->addBookmark("chapter", part);
    for (const char* title : {"section", "web page"})
        source->addBookmark(title, chapter)
            .setAction(Action::createGoTo(title, Destination::createFit(source->page(1))));
    Obj link = source->bookmarks(chapter)[1].obj().put("A", NewDict());
    link.put("S", Name{"URI"});
    link.put("URI", QByteArray("https://example.org"));
    chapter.obj().put("Count", -2);
    const auto target = newDocument(1);
    target->importPages(*source, {1}, true);

    const Bookmark copy = target->bookmarks().at(0);
    EXPECT_EQ(copy.obj().find("Count").asInt(), 1);
    EXPECT_EQ(target->bookmarks(copy).at(0).obj().find("Count").asInt(), -2);
    EXPECT_EQ(target->bookmarks(target->bookmarks(copy)[0]).at(1).action().uri(), "https://example.org");
}

// Each pair of siblings has the same two children, so the number of paths grows exponentially.
TEST(Page, importVisitsEachBookmarkOnce)
{
    const auto source = newDocument(1);
    Bookmark above;
    for (int level = 0; level < 40; ++level) {
        const Bookmark first = source->addBookmark("first", above);
        Bookmark second = source->addBookmark("second", above);
        if (above.isValid())
            above.obj().find("Prev").put("First", first.obj());
        above = second;
    }
    const auto target = newDocument(1);
    target->importPages(*source, {1}, true);
    EXPECT_TRUE(target->bookmarks().empty()); // none of the bookmarks leads to a page
}

TEST(Page, linksAndFieldsStayWithinEachImportedCopy)
{
    const auto source = newDocument(2);
    linkTo(source->page(1), source->page(2));
    Obj group = source->createObject(NewDict());
    group.put("T", QStringLiteral("group"));
    group.put("FT", Name{"Tx"});
    group.put("Kids", NewArray());
    addTextField(source->page(1), {}, group);
    addTextField(source->page(2), {}, group);
    source->catalog().find("AcroForm").put("CO", NewArray()).append(group);

    const auto target = newDocument(0);
    for (const Page& page : target->importPages(*source, {1, 2, 1, 2}, false))
        target->appendPage(page);
    EXPECT_EQ(target->page(1).annot(0).action().destination().page().number(), 2);
    EXPECT_EQ(target->page(3).annot(0).action().destination().page().number(), 4);
    EXPECT_EQ(fieldNames(*target), (std::vector<QString>{"group", "group", "group_2", "group_2"}));
    // The calculation order only contains the first copy, because scripts refer to fields by name.
    const Obj calculated = target->catalog().find("AcroForm").find("CO");
    ASSERT_EQ(calculated.size(), 1);
    EXPECT_EQ(calculated.at(0).find("T").asText(), "group");
}

// Office programs name the fonts of each document F1, F2 and so on.
TEST(Page, importKeepsFormFontsWithTheSameName)
{
    const auto target = newDocument(0);
    for (const char* face : {"AAAAAA+Signs", "AAAAAA+Letters"}) {
        const auto source = newDocument(1);
        addTextField(source->page(1), "name");
        Obj font = source->createObject(NewDict());
        font.put("Type", Name{"Font"});
        font.put("BaseFont", Name{face});
        Obj form = source->catalog().find("AcroForm");
        form.put("DA", QByteArray("/F1 12 Tf"));
        form.put("DR", NewDict()).put("Font", NewDict()).put("F1", font);
        target->appendPage(target->importPages(*source, {1}, false).front());
        const auto style = target->page(target->pageCount()).annot(0).defaultAppearance();
        const Obj fonts = target->catalog().find("AcroForm").find("DR").find("Font");
        EXPECT_EQ(fonts.find(style->font.constData()).find("BaseFont").asName(), face);
    }
}

// The action of a button may refer to fields on pages that are not imported.
TEST(Page, importOmitsFieldsThatOnlyAButtonRefersTo)
{
    const auto source = newDocument(2);
    Obj group = source->createObject(NewDict());
    group.put("T", QStringLiteral("group"));
    group.put("Kids", NewArray());
    Obj button = addTextField(source->page(1), "button").obj();
    addTextField(source->page(1), "name", group);
    Annot other = addTextField(source->page(2), "other");
    other.setContents("answer");
    source->catalog().find("AcroForm").find("Fields").append(group);
    Obj named = button.put("A", NewDict()).put("Fields", NewArray());
    named.append(group);
    named.append(other.obj());

    const auto target = newDocument(1);
    target->appendPage(target->importPages(*source, {1}, false).front());
    const QByteArray saved = target->saveToBuffer();
    EXPECT_FALSE(saved.contains("answer"));
    const auto again = PDFDoc::open(saved);
    EXPECT_EQ(fieldNames(*again), (std::vector<QString>{"button", "group.name"}));
    const Page page = again->page(2);
    EXPECT_EQ(page.annot(0).obj().find("A").find("Fields").at(0), page.annot(1).obj().find("Parent"));
}

// Only malicious files contain fields that are nested so deeply.
TEST(Page, extremelyNestedFieldsAreIgnored)
{
    const auto document = newDocument(1);
    const Annot widget = addTextField(document->page(1), "name");
    Obj field = widget.obj();
    for (int level = 0; level < 10'000; ++level) {
        const Obj above = document->createObject(NewDict());
        field.put("Parent", above);
        Obj(above).put("Kids", NewArray()).append(field);
        field = above;
    }
    document->catalog().find("AcroForm").put("Fields", NewArray()).append(field);
    EXPECT_TRUE(document->fields().empty());
    EXPECT_EQ(document->copyPage(document->page(1)).annotCount(), 1);
    document->page(1).flatten({widget});
    EXPECT_EQ(document->page(1).annotCount(), 0);
}

TEST(Page, defaultMatrixMapsTheCropBoxToTheOrigin)
{
    struct {
        PageRotation rotation;
        Point2D flipped; // expected position of the lower left corner of the crop box
        Point2D unflipped;
    } const cases[] = {
        {PageRotation::None, {0, 40}, {0, 0}},
        {PageRotation::Clockwise90, {0, 0}, {0, 60}},
        {PageRotation::Clockwise180, {60, 0}, {60, 40}},
        {PageRotation::Clockwise270, {40, 60}, {40, 0}},
    };
    const auto document = newDocument(1);
    Page page = document->page(1);
    page.setMediaBox({0, 0, 100, 100});
    page.setCropBox({20, 30, 80, 70});
    for (const auto& [rotation, flipped, unflipped] : cases) {
        page.setRotation(rotation);
        EXPECT_EQ(Point2D(20, 30).transform(page.defaultMatrix(true)), flipped) << int(rotation);
        EXPECT_EQ(Point2D(20, 30).transform(page.defaultMatrix(false)), unflipped) << int(rotation);
    }
}

TEST(Page, pageInPlaceOfThePageTreeIsRead)
{
    const auto made = newDocument(1);
    made->catalog().put("Pages", made->page(1).obj());
    const auto document = PDFDoc::open(made->saveToBuffer());
    EXPECT_EQ(order(*document), std::vector{1});
    document->appendPage(document->createPage({0, 0, 2, 2}));
    EXPECT_EQ(order(*PDFDoc::open(document->saveToBuffer())), (std::vector{1, 2}));
}

// The file contains a page tree node that is its own child, an entry that is no page, a page that is a direct object,
// and page labels that are their own children.
TEST(Page, cyclicPageTreesAreRead)
{
    const auto made = newDocument(3);
    Obj root = made->catalog().find("Pages");
    root.find("Kids").append(root);
    root.find("Kids").insert(1, 17);
    root.find("Kids").append(NewDict()).put("MediaBox", Rectangle2D(0, 0, 4, 100)); // a page that is a direct object
    Obj labels = made->createObject(NewDict());
    made->catalog().put("PageLabels", labels).put("Kids", NewArray());
    for (int i = 0; i < 2; ++i)
        labels.find("Kids").append(labels);
    const QByteArray saved = made->saveToBuffer();
    const auto document = PDFDoc::open(saved);
    EXPECT_EQ(order(*document), (std::vector{1, 2, 3, 4}));
    document->appendPage(document->createPage({0, 0, 5, 5}));
    EXPECT_EQ(order(*PDFDoc::open(document->saveToBuffer())), (std::vector{1, 2, 3, 4, 5}));
}
