#include "ViewFixture.h"

#include <presentation/dialogs/SignatureSelectionViewModel.h>

namespace {

class SignaturesTest : public ViewTest {
protected:
    SignaturesTest()
    {
        start();
        resize(560, 700);
    }

    // Draws a line down and up that crosses itself, and a dot.
    void sign()
    {
        desk().frame();
        const QPointF pad = item("pad").mapToScene({});
        const std::vector<QPointF> loop{{60, 40}, {90, 120}, {150, 60}, {90, 60}, {200, 130}, {300, 90}};
        desk().mouseDown(pad + loop[0]);
        for (const QPointF& point : loop)
            desk().mouseMove(pad + point);
        desk().mouseUp(pad + loop.back());
        desk().mouseDown(pad + QPointF(180, 40));
        desk().mouseUp(pad + QPointF(180, 40));
    }
};

} // namespace

TEST_F(SignaturesTest, enterInsertsTheNewSignature)
{
    const auto dialog = makeShared<SignatureSelectionViewModel>(context(), true);
    show(*dialog);
    view().forceActiveFocus();
    EXPECT_TRUE(item("create").hasActiveFocus());
    press("create");
    const auto form = dialog->createSignatureVM();
    ASSERT_TRUE(form);
    sign();
    EXPECT_GE(form->pathData().figures.size(), 2u);
    const double width = item("pad").width();
    form->setName("Ann Lee");
    form->setCompany("Allotment club");
    takePictures(*item("form").property("content").value<QQuickItem*>());
    press("save");
    ASSERT_TRUE(waitUntil([&] { return dialog->selectedSignature() != nullptr; }));
    EXPECT_EQ(dialog->selectedSignature()->data->path.size->width(), width);
    takePictures();
    EXPECT_TRUE(row("grid", 0).hasActiveFocus()); // so that Enter inserts the new signature

    press("createAnother");
    sign();
    dialog->createSignatureVM()->setName("Bob Lee");
    dialog->createSignatureVM()->setCompany("Allotment club");
    press("save");
    ASSERT_TRUE(waitUntil([&] { return dialog->selectedSignature()->name() == "Bob Lee"; }));
    desk().frame();
    QTest::keyClick(&desk().window, Qt::Key_Return);
    EXPECT_NO_THROW(await(dialog->task()));
    EXPECT_EQ(dialog->selectedSignature()->name(), "Bob Lee");
    hide();

    const auto next = makeShared<SignatureSelectionViewModel>(context(), true);
    show(*next);
    view().forceActiveFocus(Qt::MouseFocusReason); // no focus ring, as after a click in the document
    ASSERT_TRUE(row("grid", 0).hasActiveFocus());
    QTest::keyClick(&desk().window, Qt::Key_Return);
    EXPECT_TRUE(next->selectedSignature());
    ASSERT_FALSE(next->task().isDone()) << "Enter has inserted a signature that was not marked";
    QTest::keyClick(&desk().window, Qt::Key_Return);
    EXPECT_NO_THROW(await(next->task()));
    hide();
}
