#pragma once

#include <context/documents/DataEditor.h>
#include <document/TextSelectionArgs.h>

class ContextDoc;
class IAnalytics;

// Interface that DocVM implements for the panels that edit annotations.
class IEditAnnotsVMDelegate {
public:
    using Elements = std::vector<std::shared_ptr<IPdfElement>>;

    virtual ~IEditAnnotsVMDelegate() = default;

    virtual IAnalytics& getAnalytics() const = 0;
    virtual std::shared_ptr<DataEditor> getDataEditor() const = 0;
    virtual Elements getSelectedElements() const = 0;
};

// Interface that DocVM implements for the selection menu.
class ISelectionMenuVMDelegate {
public:
    using Elements = std::vector<std::shared_ptr<IPdfElement>>;

    virtual ~ISelectionMenuVMDelegate() = default;

    virtual const std::shared_ptr<ContextDoc>& contextDoc() const = 0;
    virtual Elements getSelectedElements() const = 0;
    virtual std::vector<std::shared_ptr<const TextSelectionArgs>> getSelectedText() const = 0;
    virtual void selectElements(Elements newElements) = 0; // adds to the selection
    virtual Task<> deleteSelectedAnnots() = 0;
    virtual void copySelectedAnnots() = 0;
    virtual void clearElementSelection() = 0;
    virtual void clearTextSelection() = 0;
};
