#pragma once

#include "ViewFixture.h"

#include <context/documents/IDocuments.h>
#include <context/files/UserItems.h>
#include <drawing/Conversions.h>
#include <pdf/PdfRuduRasterizer.h>
#include <platform/FileWrapper.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <QTest>
#include <viewer/DocumentViewer.h>

// Shows the workspace with a document, and uses it like a user.
class WorkspaceViewTest : public ViewTest {
protected:
    WorkspaceViewTest()
    {
        resize(1100, 800);
        show(*workspace);
        view().window()->requestActivate(); // required for shortcuts
        EXPECT_TRUE(QTest::qWaitForWindowActive(view().window()));
        view().forceActiveFocus();
    }
    ~WorkspaceViewTest() override
    {
        hide();
        await(workspace->disposeAsync());
    }

    // Creates a document in a new tab, and waits until it is shown.
    std::shared_ptr<ContextDoc> open(quint32 pageCount)
    {
        const PaperSize letter(PageType::USLetter);
        const auto document =
            await(context().documents().createAndSelectContextDoc("New", pageCount, letter, 0xFFFFFFFF)).result;
        wait(*document);
        return document;
    }
    // Writes the content to a file with this name, and opens the file like a file of the user.
    std::shared_ptr<ContextDoc> open(const QString& name, const QByteArray& pdf)
    {
        write("cache/" + name, pdf);
        await(workspace->openFile(
            UserFile::create(makeShared<FileWrapper>(path("cache/" + name), StorageType::External))));
        const auto document = context().documents().selectedContextDoc().value();
        wait(*document);
        return document;
    }
    void select(const ContextDoc& document)
    {
        await(context().documents().selectDocument(document.docId));
        wait(document);
    }
    void wait(const ContextDoc& document)
    {
        ASSERT_TRUE(waitUntil([&] { return document.view() && viewer().layout(); }));
        EXPECT_EQ(document.view(), &viewer());
    }
    // Converts a point on a page to window coordinates.
    QPointF place(const Point2D& pagePoint, int pageNumber = 1)
    {
        return viewer().mapToScene(toQt(viewer().transformPagePointToDocViewPoint(pagePoint, pageNumber)));
    }
    // Clicks a second after the previous event, because two quick clicks would be a double click.
    void tap(const QPointF& place, Qt::KeyboardModifiers modifiers = {})
    {
        _time += 1000;
        click(place, modifiers);
    }
    void doubleTap(const QPointF& place)
    {
        tap(place);
        _time += 50;
        click(place);
    }
    void drag(const QPointF& from, const QPointF& to)
    {
        desk().mouseDown(from);
        desk().mouseMove(to);
        desk().frame();
        desk().mouseUp(to);
    }
    DocumentViewer& viewer() { return dynamic_cast<DocumentViewer&>(item("viewer")); }
    void key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(view().window(), key, modifiers); }
    void type(const char* text)
    {
        for (const char* letter = text; *letter; ++letter)
            QTest::keyClick(view().window(), *letter);
        key(Qt::Key_Return);
    }

    const std::shared_ptr<WorkspaceViewModel> workspace = makeShared<WorkspaceViewModel>(
        PresentationServices{nullptr, nullptr, nullptr, std::make_shared<PdfRuduRasterizer>(2), &fileAt}, start());

private:
    static std::shared_ptr<IFile> fileAt(const QString& path)
    {
        return makeShared<FileWrapper>(path, StorageType::External);
    }
    void click(const QPointF& place, Qt::KeyboardModifiers modifiers = {})
    {
        desk().modifiers = modifiers;
        desk().mouse(QEvent::MouseButtonPress, place, Qt::LeftButton, Qt::LeftButton, _time);
        desk().mouse(QEvent::MouseButtonRelease, place, Qt::NoButton, Qt::LeftButton, _time);
        desk().modifiers = {};
    }

    quint64 _time = 0;
};
