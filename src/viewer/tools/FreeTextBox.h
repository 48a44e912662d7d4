#pragma once

#include <context/documents/IOpenEditor.h>
#include <context/tools/Tool.h>
#include <framework/AsyncLock.h>
#include <geometry/Rectangle2D.h>

#include <QPointer>
#include <QQuickTextDocument>

class ContextDoc;
class DocumentViewer;
class DocumentViewerPage;
class IPdfMarkup;
class QQuickItem;

// A free text annotation while the user is typing it, in the font size and color of the tool. It is written to the
// document when the user pauses or moves the focus. The text field is `TypingField.qml`.
class FreeTextBox : public NotifyBase, public IOpenEditor {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made by the tool that inserts text.")
    Q_PROPERTY(Tool* style READ style NOTIFY styleChanged) // font size, color and opacity of the text
    Q_PROPERTY(bool isStored READ isStored NOTIFY isStoredChanged) // the page shows the current text
    Q_PROPERTY(bool isNightMode READ isNightMode CONSTANT) // the page is shown with inverted colors

public:
    // Opens a text box over a region of the page. The document owns the text box until the user leaves it.
    static void open(DocumentViewer& viewer, const std::shared_ptr<DocumentViewerPage>& page,
        std::shared_ptr<Tool> tool, const Rectangle2D& bounds);
    FreeTextBox(DocumentViewer& viewer, std::shared_ptr<DocumentViewerPage> page, std::shared_ptr<Tool> tool,
        const Rectangle2D& bounds);
    ~FreeTextBox() override;

    Tool* style() const { return _style.get(); }
    bool isNightMode() const;

    Q_INVOKABLE void type(const QString& text, QQuickTextDocument* document);
    // Sets the line height that the text will have on the page.
    Q_INVOKABLE void format(QQuickTextDocument* document) const;
    Q_INVOKABLE void leave();
    // Scrolls so that the caret stays visible.
    Q_INVOKABLE void scrollToCaret();
    // Moves the focus to the viewer, which ends the editing.
    Q_INVOKABLE void finish();
    Q_INVOKABLE void discard();

    Task<> commit() override;
    Task<> store() override;
    bool isStored() const { return _stored && _storedText == _text; }

    Q_SIGNAL void styleChanged();
    Q_SIGNAL void isStoredChanged();

private:
    Task<> write();
    Task<> removeOutdated();
    Task<> removeStored();
    double maxHeight() const;
    void keepOnPage(double textHeight);
    Rectangle2D textBounds();
    void close();

    QPointer<DocumentViewer> _viewer;
    std::shared_ptr<DocumentViewerPage> _page;
    std::shared_ptr<ContextDoc> _document;
    std::shared_ptr<Tool> _tool;
    // Style of the text. It is the tool itself while the box is empty. Then it becomes a copy, so that later changes of
    // the tool do not affect this text.
    std::shared_ptr<Tool> _style = _tool;
    Rectangle2D _bounds;
    std::unique_ptr<QQuickItem> _item;
    QString _text;
    std::optional<Task<>> _writing;
    AsyncLock _storing;
    std::shared_ptr<IPdfMarkup> _stored; // the annotation on the page, with `_storedText`
    QString _storedText;
    quint64 _step = 0; // undo step that has added `_stored`; 0 if it must stay in the history
    std::shared_ptr<IPdfMarkup> _replaced; // deleted annotation whose text was replaced in one edit
    quint64 _replacedStep = 0; // undo step that has added `_replaced`
    quint64 _deletion = 0; // undo step that has deleted `_replaced`
    bool _isDiscarded = false;
};
