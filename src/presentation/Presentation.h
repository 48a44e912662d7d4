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
#include <services/IWheelMenu.h>

// The services of the desktop that view models use themselves, and what was decided for this installation.
struct PresentationServices {
    std::shared_ptr<ICameraService> camera;
    std::shared_ptr<IFileService> storage;
    std::shared_ptr<IClipboardService> clipboard;
    std::shared_ptr<IPdfRasterizer> rasterizer; // for all pages on screen
    std::function<std::shared_ptr<IFile>(const QString& path)> fileAt = {}; // for what the desktop names by its path
    Deployment deployment = {};
    std::shared_ptr<IRadialService> radial = {}; // the wheel beside the keyboard; null: none
    std::shared_ptr<IWheelMenu> wheelMenu = {};
};

// What all view models share. The workspace makes it and hands it down; it outlives them all.
struct Presentation : PresentationServices {
    Presentation(PresentationServices services, IAppContext& context, IMain& main)
        : PresentationServices(std::move(services)), context(context), main(main)
    {
    }

    IAppContext& context;
    IMain& main;
    PaperLook lastPaper; // whoever inserts pages again mostly wants the same
    // In one document, to be pasted into any. They keep that document in memory, also once it is closed.
    using CopiedElements = std::vector<std::shared_ptr<IPdfElement>>;
    const std::shared_ptr<CopiedElements> copiedElements = std::make_shared<CopiedElements>();
};
