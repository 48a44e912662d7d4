#pragma once

#include <framework/ModalService.h>
#include <viewer/tools/ToolSinglePointBase.h>

// Asks for a text, and adds it as a note where the user taps the page.
class NoteInsertTool : public ToolSinglePointBase {
public:
    using ToolSinglePointBase::ToolSinglePointBase;

private:
    void onTapped(const DocumentInput& tap) override;
    void onEraserCreated(EraserTool& eraser, bool isEraseAll) override;
    static Task<> insert(IAppContext& context, IModalService& modal, DocumentInput tap);
};
