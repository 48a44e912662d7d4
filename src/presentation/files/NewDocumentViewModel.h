#pragma once

#include <geometry/PaperSize.h>
#include <presentation/Presentation.h>

// The form for a new document with blank pages. It begins with the defaults that the user has saved.
class NewDocumentViewModel : public PaperForm {
    Q_OBJECT
    VIEW_MODEL(DocumentNew, NewDocument)
    Q_PROPERTY(QString name READ name CONSTANT)
    PROPERTY(QString, title, setTitle, defaultTitle())
    PROPERTY(int, pageCount, setPageCount, 1)
    Q_PROPERTY(int maxPageCount READ maxPageCount CONSTANT)
    PROPERTY(bool, isLandscape, setIsLandscape)
    SELECTION(PaperSize, selectedPageSize)
    COMMAND(commandCreate, [this] { create(); })
    COMMAND(commandSaveDefaults, [this] { saveDefaults(); })

public:
    explicit NewDocumentViewModel(Presentation& presentation);

    static QString name() { return QStringLiteral("Blank Document"); }
    static int maxPageCount() { return 1000; }

private:
    static QString defaultTitle() { return QStringLiteral("New Document"); }

    Task<> onActivate() override;
    void saveDefaults();
    void create();
    Task<> createDocument();

    PageBackground& _lastBackground;
};
