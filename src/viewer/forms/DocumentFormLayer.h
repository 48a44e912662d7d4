#pragma once

#include <viewer/forms/DocumentFormField.h>

#include <QPointer>
#include <QQuickItem>

class DocumentViewer;
class DocumentViewerPage;

// The controls over the form fields of one page, while somebody fills them in.
class DocumentFormLayer : public QObject {
public:
    explicit DocumentFormLayer(DocumentViewer& viewer);
    ~DocumentFormLayer() override;

    // False for a field that cannot be filled in. The others of its page follow.
    bool show(const std::shared_ptr<DocumentViewerPage>& page, const std::shared_ptr<IPdfWidget>& widget);
    // By keys, to the first field that can be filled in. False without one.
    bool enter(const std::shared_ptr<DocumentViewerPage>& page);
    // Each control goes when what was typed into it is in the document.
    void hide();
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

    void open(const std::shared_ptr<DocumentViewerPage>& page);
    bool focus(const std::shared_ptr<IPdfWidget>& widget, Qt::FocusReason reason);
    std::shared_ptr<Control> controlOf(const IPdfWidget& widget) const;
    std::shared_ptr<Control> create(const std::shared_ptr<IPdfWidget>& widget);
    void createNext();
    void focusBeside(const IPdfWidget& widget, int way);
    void sign(const Rectangle2D& bounds);
    static void findSignature(const Control& control);
    void tellPixel(const Control& control) const;
    static Task<> close(QPointer<DocumentFormLayer> self, std::shared_ptr<Control> control);

    DocumentViewer& _viewer;
    std::shared_ptr<DocumentViewerPage> _page;
    std::vector<std::shared_ptr<IPdfWidget>> _widgets; // of the page, in its order
    Subscription _drawn; // something on it
    std::size_t _next = 0; // the first that may lack its control
    Controls _controls;
};
