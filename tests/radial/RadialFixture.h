#pragma once

#include <support/ProgramFixture.h>

#include <context/documents/IDocuments.h>
#include <context/settings/ISettings.h>
#include <context/tools/ITools.h>
#include <gmock/gmock.h>
#include <pdf/PdfRuduRasterizer.h>
#include <platform/RadialService.h>
#include <presentation/workspace/WorkspaceViewModel.h>

class TestDial : public IRotaryDial { };

// Runs the program with a simulated rotary dial, but without a window.
class RadialTest : public ProgramTest {
protected:
    RadialTest() { restart(); }
    ~RadialTest() override { await(workspace->disposeAsync()); }

    void restart()
    {
        if (workspace)
            await(workspace->disposeAsync());
        workspace.reset();
        const auto radial =
            std::make_shared<RadialService>(std::vector<std::shared_ptr<IRotaryDial>>{dial}, RadialServiceItem::create);
        workspace = makeShared<WorkspaceViewModel>(PresentationServices{nullptr, nullptr, nullptr,
                                                       std::make_shared<PdfRuduRasterizer>(2), {}, {}, radial, radial},
            start());
        await(workspace->activate());
    }
    std::shared_ptr<ContextDoc> open()
    {
        const PaperSize letter(PageType::USLetter);
        const auto document =
            await(context().documents().createAndSelectContextDoc("New", 1, letter, 0xFFFFFFFF)).result;
        EXPECT_TRUE(waitUntil([&] { return workspace->documentVM() != nullptr; }));
        return document;
    }
    std::shared_ptr<Tool> selectedTool() { return context().tools().currentTool().value(); }

    const std::shared_ptr<TestDial> dial = std::make_shared<TestDial>();
    std::shared_ptr<WorkspaceViewModel> workspace;
};
