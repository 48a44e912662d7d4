#pragma once

// What the strip of favourite tools asks of the workspace: the favourites that are no tools, but actions. Each acts on
// the document that is shown.
class IFavouriteToolsVMDelegate {
public:
    virtual ~IFavouriteToolsVMDelegate() = default;

    virtual void insertImageFromFile() = 0;
    virtual void insertImageFromCamera() = 0;
    virtual void undo() = 0;
    virtual void redo() = 0;
};
