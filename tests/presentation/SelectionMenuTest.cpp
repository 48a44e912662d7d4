#include <context/analytics/IAnalytics.h>
#include <document/DataTextReviews.h>
#include <document/DataTexts.h>
#include <document/DataViewport.h>
#include <presentation/dialogs/TextEntryViewModel.h>
#include <presentation/dialogs/ViewportFormViewModel.h>
#include <presentation/document/SelectionMenuVM.h>
#include <support/PresentationFixture.h>

namespace {

class CountingAnalytics : public IAnalytics {
public:
    QStringList events;

    void trackScreen(const QString&) override { }
    void trackEvent(AnalyticsCategory, const QString& action, const QString&) override { events << action; }
    void trackTiming(AnalyticsCategory, const QString&, std::chrono::milliseconds) override { }
    void trackDocumentOpen(FileOpenMethod) override { }
    void trackToolSelection(const std::shared_ptr<Tool>&) override { }
    Task<> flush() override { return completedTask(); }
};

// Provides a document with a selection, and its menu.
class SelectionMenuTest : public PresentationTest, public ISelectionMenuVMDelegate, public IEditAnnotsVMDelegate {
protected:
    using Elements = ISelectionMenuVMDelegate::Elements;

    ~SelectionMenuTest() override { await(menu->disposeAsync()); }

    IAnalytics& getAnalytics() const override { return analytics; }
    std::shared_ptr<DataEditor> getDataEditor() const override { return document; }
    const std::shared_ptr<ContextDoc>& contextDoc() const override { return document; }
    Elements getSelectedElements() const override { return selected; }
    std::vector<std::shared_ptr<const TextSelectionArgs>> getSelectedText() const override { return selectedText; }
    void selectElements(Elements newElements) override { select(std::move(newElements)); }
    Task<> deleteSelectedAnnots() override { return document->deleteElements(std::exchange(selected, {})); }
    void copySelectedAnnots() override { }
    void clearElementSelection() override { select({}); }
    void clearTextSelection() override
    {
        selectedText.clear();
        menu->notifyTextSelectionChanged();
    }
    void select(Elements elements)
    {
        selected = std::move(elements);
        menu->notifyElementSelectionChanged();
    }

    std::shared_ptr<IPdfElement> add(const std::shared_ptr<DataMarkupBase>& record)
    {
        return await(document->addAnnotation(record));
    }
    std::shared_ptr<IPdfElement> addLine(double thickness)
    {
        return add(DataLine::createNew(page, {100, 100, 200, 200}, LineEndStyle::None, LineEndStyle::None,
            static_cast<float>(thickness), ColorPalette::red, ColorPalette::transparent));
    }
    template <class Command> void press(Command& command)
    {
        ASSERT_TRUE(command.isEnabled());
        command.execute();
        settle();
    }
    // Waits until all edits are done and their callers were notified.
    void settle()
    {
        const auto runCallbacks = []() -> Task<> {
            co_await toPool();
            co_await toUi();
        };
        await(document->lockEdits()).release();
        await(runCallbacks());
    }

    // Returns the available options in the order of the menu.
    QString availableOptions() const
    {
        QStringList options;
        const auto offer = [&](bool isShown, const char* name) {
            if (isShown)
                options << name;
        };
        offer(menu->showCommentOption(), "comment");
        offer(menu->showCopyOption(), "copy");
        offer(menu->showDuplicateOption(), "duplicate");
        offer(menu->showFlattenOption(), "flatten");
        offer(menu->showEditTextOption(), "text");
        offer(menu->showEditOption(), "properties");
        return options.join(' ');
    }

    mutable CountingAnalytics analytics;
    std::shared_ptr<ContextDoc> document = createDocument(1);
    std::shared_ptr<IPdfPage> page = document->getPage(1);
    Elements selected;
    std::vector<std::shared_ptr<const TextSelectionArgs>> selectedText;
    std::shared_ptr<EditAnnotsVM> editor = makeShared<EditAnnotsVM>(presentation.context, *this);
    std::shared_ptr<SelectionMenuVM> menu = makeShared<SelectionMenuVM>(presentation, *this, editor);
};

} // namespace

TEST_F(SelectionMenuTest, offersCommandsThatSupportAllSelectedElements)
{
    const auto highlight = std::make_shared<DataTextHighlight>();
    highlight->setPage(page);
    highlight->setBounds({100, 100, 200, 120});
    highlight->setRegions({Rectangle2D(100, 100, 200, 120).toQuadrilateral()});
    const auto mark = add(highlight);
    const auto text = add(DataFreeText::createNew(page, "word", {100, 300, 200, 320}, 12, ColorPalette::black));
    const auto line = addLine(2);
    const std::pair<Elements, const char*> cases[] = {
        {{}, ""},
        {{mark}, "comment flatten"},
        {{text}, "copy duplicate flatten text properties"},
        {{line}, "comment copy duplicate flatten properties"},
        {{line, text}, "copy duplicate flatten properties"},
        {{line, mark}, "flatten"},
    };
    for (const auto& [elements, expected] : cases) {
        select(elements);
        EXPECT_EQ(availableOptions(), expected);
        EXPECT_EQ(menu->selectedElementCount(), int(elements.size()));
    }
}

TEST_F(SelectionMenuTest, duplicatesAreOffsetFromTheirOriginals)
{
    const auto line = addLine(2);
    select({line});
    press(menu->commandDuplicateSelected);
    ASSERT_TRUE(waitUntil([&] { return selected.size() == 1 && selected[0] != line; }));
    EXPECT_TRUE(selected[0]->bounds().equals(line->bounds() + Point2D(10, -10), 0.01));
}

TEST_F(SelectionMenuTest, thicknessOfAllSelectedLinesChangesInOneUndoStep)
{
    const auto thin = std::dynamic_pointer_cast<IPdfLine>(addLine(2));
    const auto thick = std::dynamic_pointer_cast<IPdfLine>(addLine(5));
    select({thin, thick});
    menu->setIsEditing(true);
    ASSERT_EQ(editor->editablePropertyVMs.count(), 2);
    auto& size = dynamic_cast<SizeVM&>(*editor->editablePropertyVMs.at(1));
    EXPECT_EQ(size.size(), 10);
    EXPECT_TRUE(size.isMultiSizeSelection());
    size.pickSize(8);
    settle();
    EXPECT_EQ(thin->strokeThickness(), 8);
    EXPECT_EQ(thick->strokeThickness(), 8);
    menu->setIsEditing(false);
    EXPECT_EQ(analytics.events.back(), "EditAnnotation.UserFlow:Success");
    await(document->undo());
    EXPECT_EQ(thin->strokeThickness(), 2);
    EXPECT_EQ(thick->strokeThickness(), 5);
}

TEST_F(SelectionMenuTest, colorAndOpacityChangeIndependently)
{
    const auto line = std::dynamic_pointer_cast<IPdfLine>(addLine(2));
    select({line});
    menu->setIsEditing(true);
    auto& swatches = dynamic_cast<ColorSwatchVM&>(*editor->editablePropertyVMs.at(0));
    swatches.pickOpacity(0.5);
    settle();
    swatches.pickColor(ColorPalette::blue);
    settle();
    EXPECT_EQ(line->strokeColor(), ColorComponents(0x800000FF));
}

TEST_F(SelectionMenuTest, colorChangesTheSelectedLineAfterAnotherWasDeleted)
{
    const auto below = addLine(2);
    const auto line = std::dynamic_pointer_cast<IPdfLine>(addLine(2));
    const auto above = std::dynamic_pointer_cast<IPdfLine>(addLine(2));
    select({line});
    menu->setIsEditing(true);
    document->deleteElements({below}).forget();
    dynamic_cast<ColorSwatchVM&>(*editor->editablePropertyVMs.at(0)).pickColor(ColorPalette::blue);
    settle();
    EXPECT_EQ(line->strokeColor(), ColorPalette::blue);
    EXPECT_EQ(above->strokeColor(), ColorPalette::red);
}

TEST_F(SelectionMenuTest, notesCanBeAddedEditedAndDeleted)
{
    const auto line = std::dynamic_pointer_cast<IPdfLine>(addLine(2));
    const auto answer = [&](const auto& act) {
        select({line});
        press(menu->commandCommentSelected);
        const auto dialog = std::dynamic_pointer_cast<TextEntryViewModel>(main.modal().current().value());
        ASSERT_TRUE(dialog);
        act(*dialog);
        ASSERT_TRUE(waitUntil([&] { return !main.modal().current().value(); }));
        settle();
    };
    answer([](TextEntryViewModel& dialog) {
        EXPECT_TRUE(dialog.deleteLabel().isEmpty());
        dialog.setText("too long");
        dialog.commandSubmit.execute();
    });
    EXPECT_EQ(line->contents(), "too long");
    const auto writeOn = [&](TextEntryViewModel& dialog) {
        dialog.setText("much too long");
        await(document->openEditors.store()); // stores the text while the user pauses
        EXPECT_EQ(line->contents(), "much too long");
    };
    answer([&](TextEntryViewModel& dialog) {
        writeOn(dialog);
        dialog.commandCancel.execute();
    });
    EXPECT_EQ(line->contents(), "too long");
    answer([&](TextEntryViewModel& dialog) {
        EXPECT_EQ(dialog.text(), "too long");
        writeOn(dialog);
        dialog.commandDelete.execute();
    });
    EXPECT_TRUE(waitUntil([&] { return line->contents().isEmpty(); }));
    await(document->undo());
    EXPECT_EQ(line->contents(), "too long");
}

TEST_F(SelectionMenuTest, renamingAMeasuringRegionKeepsItsScale)
{
    const auto record = DataViewport::createFrom(page, true);
    record->setMeasurement(DataMeasure::createNew(1, LengthUnit::Centimeters, 3, LengthUnit::Meters, 2));
    const auto region = await(document->addElements({record})).front();
    const auto measured = [&] { return std::dynamic_pointer_cast<IPdfViewport>(region)->measurement()->ratioLabel(); };
    const QString scale = measured();
    select({region});
    EXPECT_EQ(availableOptions(), "copy duplicate text");
    press(menu->commandEditTextOfSelected);
    const auto form = std::dynamic_pointer_cast<ViewportFormViewModel>(main.modal().current().value());
    ASSERT_TRUE(form);
    EXPECT_NEAR(form->toValue(), 7.62, 1e-6); // one inch on the page, in meters
    form->setViewportName("Plan");
    form->commandSubmit.execute();
    ASSERT_TRUE(waitUntil([&] { return std::dynamic_pointer_cast<IPdfViewport>(region)->name() == "Plan"; }));
    EXPECT_EQ(measured(), scale);
}
