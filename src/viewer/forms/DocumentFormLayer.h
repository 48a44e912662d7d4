#pragma once

#include <viewer/forms/DocumentFormField.h>

#include <QPointer>
#include <QQuickItem>

class DocumentViewer;
class DocumentViewerPage;

// The controls over the form fields of one page, while somebody fills them in. The keys lead from page to page.
class DocumentFormLayer : public QObject {
public:
    explicit DocumentFormLayer(DocumentViewer& viewer);
    ~DocumentFormLayer() override;

    // False for a field that cannot be filled in. The others of its page follow.
    bool show(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget);
    // Undoes what the last tap has changed, because it was part of a double tap, or came from the hand that holds the
    // pen. Call `beginTap` before each tap, otherwise the change of an earlier tap could be undone.
    void retractTap();
    void beginTap() { _tapped.reset(); }
    // By keys, to the first field that can be filled in. False without one.
    bool enter(const std::shared_ptr<DocumentViewerPage>& page);
    // Each control goes when what was typed into it is on the page.
    void hide();
    // Pages came, went, turned or moved.
    void followPages();
    // What is being typed goes into the document; the controls stay.
    Task<> finish();

private:
    struct Control {
        std::shared_ptr<DocumentViewerPage> page;
        std::shared_ptr<DocumentFormField> field;
        std::unique_ptr<QQuickItem> item;
        std::vector<Subscription> events;

        ~Control();
    };
    using Controls = std::vector<std::shared_ptr<Control>>;
    using Fields = std::vector<std::shared_ptr<IPdfWidget>>; // in the order in which keys lead through them

    void open(const std::shared_ptr<DocumentViewerPage>& page);
    void close();
    void letGo(const Controls& controls);
    void listForm();
    bool isShown(const std::shared_ptr<DocumentViewerPage>& page) const;
    bool focus(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason);
    bool reach(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason);
    bool reachBeside(const Fields& fields, const std::shared_ptr<IPdfWidget>& from, int way, bool isRound);
    static Task<> moveOn(QPointer<DocumentFormLayer> self, std::shared_ptr<IPdfWidget> from, int way);
    static Task<Fields> listFields(std::vector<std::shared_ptr<IPdfPage>> pages, std::stop_token token);
    std::shared_ptr<Control> controlOf(const IPdfWidget& widget) const;
    std::shared_ptr<Control> create(const std::shared_ptr<IPdfWidget>& widget);
    void createNext();
    void sign(const Rectangle2D& bounds);
    static std::vector<std::shared_ptr<IPdfAnnotation>> drawnOn(DocumentViewerPage& page, const Rectangle2D& field);
    static void findSignature(const Control& control);
    void tellView(const Control& control) const;
    void keepInSight();
    static Task<bool> settle(std::shared_ptr<Control> control);
    static Task<> leave(std::shared_ptr<Control> control);
    static Task<> drop(QPointer<DocumentFormLayer> self, std::shared_ptr<Control> control);

    DocumentViewer& _viewer;
    std::shared_ptr<DocumentViewerPage> _page;
    Subscription _drawn; // something on it
    Controls _controls;
    std::weak_ptr<DocumentFormField> _tapped; // field that the last tap has changed
    std::optional<Task<Fields>> _form; // of the whole document, as long as somebody fills it in
    std::stop_source _listing;
};
