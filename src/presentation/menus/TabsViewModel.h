#pragma once

#include <presentation/document/DocVM.h>
#include <presentation/menus/TabItemVM.h>

// The panel that lists the open documents. It reads the whole list when it is activated. After that, the main menu
// reports changes.
class TabsViewModel : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(Tabs)
    LIST(std::shared_ptr<TabItemVM>, tabbedDocs)
    Q_PROPERTY(TabItemVM* selectedDoc READ selectedDocInQml NOTIFY selectedDocChanged)
    OBJECT_PROPERTY(DocVM, viewAndLayoutDoc, setViewAndLayoutDoc) // document to which the layout and fit buttons apply
    Q_PROPERTY(ICommand* commandExplore READ commandExplore CONSTANT)
    Q_PROPERTY(ICommand* commandCloseAll READ commandCloseAll CONSTANT)
    Q_PROPERTY(bool areFavouritesVisible READ areFavouritesVisible WRITE setAreFavouritesVisible NOTIFY
            areFavouritesVisibleChanged)
    COMMAND_WITH(std::shared_ptr<TabItemVM>, commandSelect, [this](const auto& tab) { select(tab).forget(); })

public:
    TabsViewModel(IMain& main, ITabsViewModelDelegate& parent)
        : _main(main), _parent(parent), _favouritesChanged(main.favouritesVisibility.changed.subscribe(
                                            [this](const auto&...) { notify({"areFavouritesVisible"}); }))
    {
    }

    // A tab that was removed remains selected until another one is selected.
    const std::shared_ptr<TabItemVM>& selectedDoc() const { return _selectedDoc; }
    void setSelectedDoc(std::shared_ptr<TabItemVM> tab);
    void setSelectedDoc(QUuid docId);

    void addDocs(const std::vector<QUuid>& docIds);
    void removeDocs(const std::vector<QUuid>& docIds);
    void clearDocs();
    std::shared_ptr<TabItemVM> tryGetTab(QUuid docId) const; // null if the document has no tab
    void notifyDocNameChanged(QUuid /*docId*/) { refreshNames(); }
    void refreshThumb(QUuid docId);
    void setIsDocUnsavedState(QUuid docId, bool hasUnsavedChanges);

    ICommand* commandExplore() const { return &_main.commandShowExplorer; }
    ICommand* commandCloseAll() const { return &_main.commandCloseAllDocuments; }

    bool areFavouritesVisible() const { return _main.areFavouritesVisible(); }
    void setAreFavouritesVisible(bool areVisible) { _main.toggleFavourites(areVisible); }

    Q_SIGNAL void selectedDocChanged();
    Q_SIGNAL void areFavouritesVisibleChanged();

private:
    Task<> onActivate() override;
    void refreshNames();
    Task<> select(std::shared_ptr<TabItemVM> tab);
    TabItemVM* selectedDocInQml() const { return _selectedDoc.get(); }

    IMain& _main;
    ITabsViewModelDelegate& _parent;
    const Subscription _favouritesChanged;
    std::shared_ptr<TabItemVM> _selectedDoc;
};
