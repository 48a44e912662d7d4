#pragma once

#include <document/IPdfObject.h>
#include <document/IPdfRasterizer.h>
#include <presentation/Deployment.h>
#include <presentation/IMain.h>
#include <presentation/pages/PaperForm.h>
#include <services/ICameraService.h>
#include <services/IClipboardService.h>
#include <services/IFileService.h>
#include <services/IRadialService.h>
#include <services/IRotaryDialMenu.h>

// Platform services that view models use directly, and settings that are installed with the program.
struct PresentationServices {
    std::shared_ptr<ICameraService> camera;
    std::shared_ptr<IFileService> storage;
    std::shared_ptr<IClipboardService> clipboard;
    std::shared_ptr<IPdfRasterizer> rasterizer; // renders the pages that the viewer displays
    std::function<std::shared_ptr<IFile>(const QString& path)> fileAt = {};
    Deployment deployment = {};
    std::shared_ptr<IRadialService> radial = {}; // rotary dial; may be null
    std::shared_ptr<IRotaryDialMenu> rotaryDialMenu = {};
};

// Services and state that all view models share. Owned by `WorkspaceViewModel`, which outlives the view models that use
// it.
struct Presentation : PresentationServices {
    Presentation(PresentationServices services, IAppContext& context, IMain& main)
        : PresentationServices(std::move(services)), context(context), main(main)
    {
    }

    IAppContext& context;
    IMain& main;
    PageBackground lastBackground; // background of the most recently created pages; default for new pages
    // Elements that were copied from one document and can be pasted into any. They may refer to pages of that document,
    // and so keep it in memory after it is closed.
    using CopiedElements = std::vector<std::shared_ptr<IPdfElement>>;
    const std::shared_ptr<CopiedElements> copiedElements = std::make_shared<CopiedElements>();
};
