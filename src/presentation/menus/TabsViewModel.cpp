#include <presentation/menus/TabsViewModel.h>

Task<> TabsViewModel::onActivate()
{
    clearDocs();
    addDocs(_parent.getDocIds());
    setSelectedDoc(_parent.getSelectedDocId());
    return completedTask();
}

void TabsViewModel::setSelectedDoc(std::shared_ptr<TabItemVM> tab)
{
    const auto old = _selectedDoc;
    if (!setProperty(_selectedDoc, tab, {"selectedDoc"}))
        return;
    if (old)
        old->setIsSelected(false);
    if (tab)
        tab->setIsSelected(true);
}

void TabsViewModel::setSelectedDoc(QUuid docId)
{
    setSelectedDoc(tryGetTab(docId));
    setViewAndLayoutDoc(_parent.getSelectedDocVM());
}

// Selects a document, even if its tab is selected already, because the document may not be visible.
Task<> TabsViewModel::select(std::shared_ptr<TabItemVM> tab)
{
    if (tab)
        co_await _parent.selectDoc(tab->docId);
}

void TabsViewModel::addDocs(const std::vector<QUuid>& docIds)
{
    std::vector<std::shared_ptr<TabItemVM>> tabs;
    for (const QUuid& docId : docIds) {
        tabs.push_back(makeShared<TabItemVM>(docId, _parent));
        tabs.back()->setHasUnsavedChanges(_parent.hasUnsavedChanges(docId));
    }
    tabbedDocs.addRange(std::move(tabs));
    refreshNames();
}

void TabsViewModel::removeDocs(const std::vector<QUuid>& docIds)
{
    for (const QUuid& docId : docIds)
        while (const auto tab = tryGetTab(docId))
            tabbedDocs.remove(tab);
    refreshNames();
}

void TabsViewModel::clearDocs()
{
    tabbedDocs.clear();
    setSelectedDoc(nullptr);
}

std::shared_ptr<TabItemVM> TabsViewModel::tryGetTab(QUuid docId) const
{
    const auto found = std::ranges::find(tabbedDocs, docId, &TabItemVM::docId);
    return found == tabbedDocs.end() ? nullptr : *found;
}

// Updates the names of all tabs, because a tab also shows the folder of its document while another tab has the same
// name.
void TabsViewModel::refreshNames()
{
    for (const auto& tab : tabbedDocs)
        tab->refreshName();
}

void TabsViewModel::refreshThumb(QUuid docId)
{
    if (const auto tab = tryGetTab(docId))
        tab->refreshThumbnail();
}

void TabsViewModel::setIsDocUnsavedState(QUuid docId, bool hasUnsavedChanges)
{
    if (const auto tab = tryGetTab(docId))
        tab->setHasUnsavedChanges(hasUnsavedChanges);
}
