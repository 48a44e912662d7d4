#pragma once

#include <framework/ModalService.h>
#include <viewer/tools/ToolSinglePointBase.h>

// Makes a bookmark of the place that is tapped, after asking for its name.
class BookmarkTool : public ToolSinglePointBase {
public:
    using ToolSinglePointBase::ToolSinglePointBase;

private:
    void onTapped(const DocumentInput& tap) override;
    static Task<> add(IAppContext& context, IModalService& modal, DocumentInput tap);
};
