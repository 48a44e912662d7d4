#pragma once

#include <context/documents/DataEditor.h>
#include <document/TextSelectionArgs.h>

class ContextDoc;
class IAnalytics;

// What the panels that edit annotations ask of the document's view model.
class IEditAnnotsVMDelegate {
public:
    using Elements = std::vector<std::shared_ptr<IPdfElement>>;

    virtual ~IEditAnnotsVMDelegate() = default;

    virtual IAnalytics& getAnalytics() const = 0;
    virtual std::shared_ptr<DataEditor> getDataEditor() const = 0;
    virtual Elements getSelectedElements() const = 0;
};

// What the menu over the selection asks of the document's view model.
class ISelectionMenuVMDelegate {
public:
    using Elements = std::vector<std::shared_ptr<IPdfElement>>;

    virtual ~ISelectionMenuVMDelegate() = default;

    virtual const std::shared_ptr<ContextDoc>& contextDoc() const = 0;
    virtual Elements getSelectedElements() const = 0;
    virtual std::vector<std::shared_ptr<const TextSelectionArgs>> getSelectedText() const = 0;
    virtual void selectElements(Elements newElements) = 0; // as well as those that are selected
    virtual Task<> deleteSelectedAnnots() = 0;
    virtual void copySelectedAnnots() = 0;
    virtual void clearElementSelection() = 0;
    virtual void clearTextSelection() = 0;
};
