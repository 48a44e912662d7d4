#pragma once

#include <context/AppContext.h>
#include <framework/Commands.h>
#include <map>
#include <viewer/DocumentViewer.h>
#include <viewer/tools/ToolHandlerConverter.h>

// What the window shows and does: the program's state, and one viewer on its selected document.
class Program : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made by the program")
    Q_PROPERTY(QString title READ title NOTIFY titleChanged)
    Q_PROPERTY(int toolType READ toolType NOTIFY toolTypeChanged)
    Q_PROPERTY(QStringList documentNames READ documentNames NOTIFY documentNamesChanged)
    Q_PROPERTY(int selectedIndex READ selectedIndex NOTIFY selectedIndexChanged)
    COMMAND(commandOpen, [this] { openFromDialog().forget(); })
    COMMAND(commandSave, [this] { save().forget(); })
    COMMAND(commandUndo, [this] { undo().forget(); })
    COMMAND(commandRedo, [this] { redo().forget(); })
    COMMAND_WITH(int, commandSelectTool, [this](int type) { _context->tools().selectTool(ToolType(type)); })
    COMMAND_WITH(int, commandSelectDocument, [this](int index) { selectDocument(index).forget(); })
    COMMAND_WITH(int, commandCloseDocument, [this](int index) { closeDocument(index).forget(); })
    COMMAND_WITH(int, commandSetLayout, [this](int mode) { _viewer->setDocLayoutMode(DocLayoutMode(mode)); })
    COMMAND_WITH(int, commandSetFit, [this](int mode) { _viewer->setFitMode(PageFitMode(mode)); })

public:
    explicit Program(std::shared_ptr<AppContext> context);

    Q_INVOKABLE void show(DocumentViewer* viewer);
    Task<> open(QStringList paths);
    Task<> openTile(QString token); // the document that a launcher leads to
    // Done when nothing would be lost by ending now.
    Task<> suspend() { return _context->suspend(); }

    QString title() const;
    QStringList documentNames() const; // in the order of the tabs
    int toolType() const;
    int selectedIndex() const;

    Q_SIGNAL void titleChanged();
    Q_SIGNAL void documentNamesChanged();
    Q_SIGNAL void toolTypeChanged();
    Q_SIGNAL void selectedIndexChanged();

private:
    std::shared_ptr<ContextDoc> document() const { return _context->documents().selectedContextDoc().value(); }
    void showSelectedDocument();
    void takeTool();

    Task<ContextResponse> openFile(QString path);
    Task<> tellFailure(Task<ContextResponse> opening, QString name);
    Task<> tellUnopened(QString name);
    Task<> openFromDialog();
    Task<> save();
    Task<> undo();
    Task<> redo();
    Task<> selectDocument(int index);
    Task<> closeDocument(int index);

    // Where a document was left when another tab was chosen.
    struct Place {
        double scale = 1;
        Point2D offset;
        int page = 1;
    };

    const std::shared_ptr<AppContext> _context;
    const ToolHandlerConverter _tools;
    QPointer<DocumentViewer> _viewer;
    std::map<QUuid, Place> _places;
    std::vector<Subscription> _subscriptions;
    std::vector<Subscription> _documentSubscriptions;
};
