#pragma once

#include <context/documents/IDocuments.h>
#include <context/settings/ISettings.h>
#include <document/DataShapes.h>
#include <document/IPdfPage.h>
#include <document/SearchQueries.h>
#include <presentation/Presentation.h>
#include <support/ProgramFixture.h>

class FakeClipboard : public IClipboardService {
public:
    std::optional<QString> text;
    std::vector<std::shared_ptr<IFile>> images;

    void addText(const QString& added) override { text = added; }
    Task<std::optional<QString>> tryGetText() override { co_return text; }
    Task<std::vector<std::shared_ptr<IFile>>> tryGetImages() override { co_return images; }
    Task<std::optional<EncodedImage>> tryGetBitmap(ImageFormat) override { co_return std::nullopt; }
    void clear() override { text.reset(); }
};

// File dialogs that return the file or folder that the test has set, or are canceled if there is none.
class PickingStorage : public FileService {
public:
    std::shared_ptr<IFile> pick;
    std::shared_ptr<IDirectory> pickedFolder;
    QString suggestedName;

    Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice>) override { co_return pick; }
    Task<std::shared_ptr<IFile>> browseForSave(std::vector<FileTypeChoice>, QString name, QString, bool) override
    {
        suggestedName = name;
        co_return pick;
    }
    Task<std::shared_ptr<IFile>> browseForFile(std::vector<QString>) override { co_return pick; }
    Task<std::shared_ptr<IDirectory>> browseForDirectory() override { co_return pickedFolder; }
};

class FakeMain : public IMain {
public:
    IModalService& modal() override { return *_modal; }
    void toggleFavourites(bool isVisible) override
    {
        using enum FavouriteToolsVisibility;
        favouritesVisibility.set(isVisible ? RightVisible : RightHidden);
    }
    Task<> openFile(std::shared_ptr<UserFile> file) override
    {
        opened = file->name;
        return completedTask();
    }

    QString opened;
    int exits = 0; // number of calls of `showWorkspace`

private:
    void showTabbedDocuments() override { }
    void showExplorer() override { }
    void showPageManager() override { }
    void showSettings() override { }
    void showDocBuilder() override { }
    Task<> openSelectedDocInDocBuilder() override { return completedTask(); }
    void showWorkspace() override { ++exits; }
    Task<> closeAllDocuments() override { return completedTask(); }
    void showHelp() override { }
    void showWalkthrough() override { }
    Task<> openFilesBrowser() override { return completedTask(); }

    const std::shared_ptr<ModalService> _modal = std::make_shared<ModalService>();
};

// Tests view models in the real program, without a window.
class PresentationTest : public ProgramTest {
protected:
    ~PresentationTest() override { waitForWork(); } // pending work would access the destroyed program

    // Creates a document with pages in US Letter size, in a tab of its own.
    std::shared_ptr<ContextDoc> createDocument(quint32 pageCount)
    {
        const PaperSize letter(PageType::USLetter);
        return await(context().documents().createAndSelectContextDoc("New", pageCount, letter, 0xFFFFFFFF)).result;
    }

    const std::shared_ptr<FakeClipboard> clipboard = std::make_shared<FakeClipboard>();
    const std::shared_ptr<PickingStorage> storage = std::make_shared<PickingStorage>();
    FakeMain main;
    Presentation presentation{{nullptr, storage, clipboard, nullptr}, startWith(storage), main};

private:
    AppContext& startWith(std::shared_ptr<IFileService> files)
    {
        auto services = this->services();
        services.fileService = std::move(files);
        return start(std::move(services));
    }
};
