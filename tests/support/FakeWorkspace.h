#pragma once

#include <context/documents/IDocuments.h>
#include <presentation/menus/MainMenuVM.h>

class FakePart : public ViewModelPartBase { };
class FakePageManager : public ViewModelBase {
public:
    int id() const override { return static_cast<int>(ViewType::Pages); }
};

// Delegate of the main menu that returns the documents that are open in `IDocuments`.
class FakeWorkspace : public IMainMenuDelegate {
public:
    explicit FakeWorkspace(IDocuments& documents) : _documents(documents) { }

    std::shared_ptr<IViewModel> pageManager = makeShared<FakePageManager>();
    std::shared_ptr<DocNavigationVM> navigation;
    std::shared_ptr<DocVM> shown;
    std::vector<std::pair<quint32, quint32>> requestedThumbnails;
    TaskSource<> closing;

    Task<QByteArray> getDocThumb(QUuid, quint32 width, quint32 height, std::stop_token) override
    {
        requestedThumbnails.emplace_back(width, height);
        co_return "picture";
    }
    QString getDocName(QUuid docId) const override { return find(docId)->sourceName.value(); }
    QString getDocFolder(QUuid) const override { return {}; }
    Task<> closeDoc(QUuid docId) override
    {
        co_await closing.task();
        co_await _documents.removeContextDoc(find(docId), true);
    }
    std::shared_ptr<DocVM> getSelectedDocVM() const override { return shown; }
    Task<> selectDoc(QUuid docId) override { co_await _documents.selectDocument(docId); }
    std::vector<QUuid> getDocIds() const override
    {
        std::vector<QUuid> ids;
        for (const auto& document : _documents.tabbedDocs())
            ids.push_back(document->docId);
        return ids;
    }
    QUuid getSelectedDocId() const override
    {
        const auto document = _documents.selectedContextDoc().value();
        return document ? document->docId : QUuid();
    }
    bool hasUnsavedChanges(QUuid docId) const override { return find(docId)->hasUnsavedChanges.value(); }
    std::shared_ptr<IViewModel> getPageManagerVM() override { return pageManager; }
    std::shared_ptr<DocNavigationVM> getDocNavigationVM() const override { return navigation; }
    void saveDocument() override { }
    int getDocCount() const override { return _documents.tabbedDocs().count(); }

private:
    std::shared_ptr<ContextDoc> find(QUuid docId) const
    {
        return *std::ranges::find(_documents.tabbedDocs(), docId, &ContextDoc::docId);
    }

    IDocuments& _documents;
};
