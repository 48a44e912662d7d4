#pragma once

// Interface that the workspace implements for favorites that are actions, not tools. They apply to the current
// document.
class IFavouriteToolsVMDelegate {
public:
    virtual ~IFavouriteToolsVMDelegate() = default;

    virtual void insertImageFromFile() = 0;
    virtual void insertImageFromCamera() = 0;
    virtual void undo() = 0;
    virtual void redo() = 0;
};
