#pragma once

#include <presentation/document/DocVM.h>
#include <support/PresentationFixture.h>

// Shows a document as the workspace would, but without a view.
class DocVMTest : public PresentationTest, public IDocVMAppDelegate {
protected:
    ~DocVMTest() override { leave(); }

    DocVM& show(std::shared_ptr<ContextDoc> document)
    {
        leave();
        _shown = await(DocVM::create(presentation, std::move(document), *this));
        await(_shown->activate());
        return *_shown;
    }
    DocVM& show(quint32 pageCount) { return show(createDocument(pageCount)); }
    void leave()
    {
        if (_shown)
            await(_shown->disposeAsync());
        _shown.reset();
    }

    // Executes a command, and waits until everything that it has started is done.
    template <class Command> void press(Command& command)
    {
        command.execute();
        ASSERT_TRUE(waitUntil([&] { return command.isEnabled(); }));
    }
    std::vector<Rectangle2D> annotations(DocVM& view, int page = 1)
    {
        std::vector<Rectangle2D> bounds;
        for (const auto& annotation : view.getPage(page)->searchAnnotations(AnnotationSearchQuery()))
            bounds.push_back(annotation->bounds());
        return bounds;
    }

    std::vector<QString> reportedPages; // such as "3 back on": page 3, and the user can go back and forward

private:
    void pageChanged(int page, bool canMovePageBack, bool canMovePageForward) override
    {
        reportedPages.push_back(
            QString::number(page) + (canMovePageBack ? " back" : "") + (canMovePageForward ? " on" : ""));
    }
    void scaleChanged(double) override { }
    void shareRequested() override { }
    Task<> print() override { return completedTask(); }

    std::shared_ptr<DocVM> _shown;
};
