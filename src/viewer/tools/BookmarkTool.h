#pragma once

#include <framework/ModalService.h>
#include <viewer/tools/ToolSinglePointBase.h>

// Asks for a name, and adds a bookmark for the position that the user taps.
class BookmarkTool : public ToolSinglePointBase {
public:
    using ToolSinglePointBase::ToolSinglePointBase;

private:
    void onTapped(const DocumentInput& tap) override;
    static Task<> add(IAppContext& context, IModalService& modal, DocumentInput tap);
};
