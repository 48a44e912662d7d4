#pragma once

#include <geometry/Circle2D.h>
#include <viewer/forms/DocumentFormField.h>

#include <QPointer>
#include <QQuickItem>

class DocumentViewer;
class DocumentViewerPage;

// Shows the controls for the form fields of one page while the user fills them in. Tab also moves to other pages.
class DocumentFormLayer : public QObject {
public:
    explicit DocumentFormLayer(DocumentViewer& viewer);
    ~DocumentFormLayer() override;

    // Opens the control of a field, and then those of the other fields on its page. Returns false if the field cannot
    // be filled in.
    bool show(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget);
    // Undoes what the last tap has changed. Call it if that tap turns out to be part of a double tap, or to come from
    // the hand that holds the pen. Call `beginTap` before each tap, otherwise the change of an earlier tap could be
    // undone.
    void retractTap();
    void beginTap() { _tapped.reset(); }
    // Whether a quick second tap on this region is a new tap instead of a double tap, because it hits another field, or
    // the same check box or radio button again.
    bool isNextField(const std::shared_ptr<DocumentViewerPage>& page, const Circle2D& region) const;
    // Focuses the first field of the page that can be filled in. Returns false if there is none.
    bool enter(const std::shared_ptr<DocumentViewerPage>& page);
    // Removes each control as soon as the page shows the entered value.
    void hide();
    // Call it when pages were added, removed, rotated or moved.
    void followPages();
    // Writes pending input to the document, also that of fields that the user has just left. The controls stay open.
    Task<> finish();

protected:
    bool eventFilter(QObject* text, QEvent* event) override;

private:
    struct Control {
        std::shared_ptr<DocumentViewerPage> page;
        std::shared_ptr<DocumentFormField> field;
        std::unique_ptr<QQuickItem> item;
        std::vector<Subscription> events;

        ~Control();
    };
    using Controls = std::vector<std::shared_ptr<Control>>;
    using Fields = std::vector<std::shared_ptr<IPdfWidget>>; // in tab order

    void open(const std::shared_ptr<DocumentViewerPage>& page);
    void close();
    void removeControls(const Controls& controls);
    void listForm();
    bool isShown(const std::shared_ptr<DocumentViewerPage>& page) const;
    bool focus(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason);
    bool focusByKeyboard(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason);
    bool focusNeighbor(const Fields& fields, const std::shared_ptr<IPdfWidget>& from, int direction, bool wrapsAround);
    static Task<> moveOn(QPointer<DocumentFormLayer> self, std::shared_ptr<IPdfWidget> from, int direction);
    static Task<Fields> listFields(std::vector<std::shared_ptr<IPdfPage>> pages, std::stop_token token);
    std::shared_ptr<Control> controlOf(const IPdfWidget& widget) const;
    std::shared_ptr<Control> create(const std::shared_ptr<IPdfWidget>& widget);
    std::shared_ptr<Control> reopen(const IPdfWidget& widget);
    void createNext();
    void sign(const Rectangle2D& bounds);
    static std::vector<std::shared_ptr<IPdfAnnotation>> annotationsOn(
        DocumentViewerPage& page, const Rectangle2D& field);
    static void findSignature(const Control& control);
    void updateViewProperties(const Control& control) const;
    void keepFocusedFieldVisible();
    void onFocusChanged();
    static Task<bool> writeAndRender(std::shared_ptr<Control> control);
    static Task<> uncoverPage(std::shared_ptr<Control> control);
    static Task<> removeWhenWritten(QPointer<DocumentFormLayer> self, std::shared_ptr<Control> control);

    DocumentViewer& _viewer;
    std::shared_ptr<DocumentViewerPage> _page;
    Subscription _contentEvents;
    Controls _controls;
    // Controls that were removed from `_controls`, but whose input is still being written.
    std::vector<std::weak_ptr<Control>> _closingControls;
    QPointer<QQuickItem> _lastFocused; // last item in the window that had the focus
    std::weak_ptr<DocumentFormField> _tapped; // field that the last tap has changed
    std::optional<Task<Fields>> _form; // lists the fields of the whole document, for moving between pages with Tab
    std::stop_source _listing;
};
