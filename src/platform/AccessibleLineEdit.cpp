#include <platform/AccessibleLineEdit.h>

#include <QAccessibleWidget>
#include <QLineEdit>
#include <QTextCursor>
#include <QTextDocument>
#include <tuple>

namespace {

class AccessibleLineEdit : public QAccessibleWidget,
                           public QAccessibleTextInterface,
                           public QAccessibleEditableTextInterface {
public:
    explicit AccessibleLineEdit(QLineEdit& line) : QAccessibleWidget(&line, QAccessible::EditableText), _line(line) { }

    void* interface_cast(QAccessible::InterfaceType type) override
    {
        if (type == QAccessible::TextInterface)
            return static_cast<QAccessibleTextInterface*>(this);
        if (type == QAccessible::EditableTextInterface)
            return static_cast<QAccessibleEditableTextInterface*>(this);
        return QAccessibleWidget::interface_cast(type);
    }
    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.editable = true;
        state.selectableText = true;
        return state;
    }
    QString text(QAccessible::Text kind) const override
    {
        return kind == QAccessible::Value ? _line.displayText() : QAccessibleWidget::text(kind);
    }

    QString text(int start, int end) const override { return _line.displayText().mid(start, end - start); }
    QString textAtOffset(int offset, QAccessible::TextBoundaryType kind, int* start, int* end) const override
    {
        QTextDocument line(_line.displayText());
        QTextCursor cursor(&line);
        cursor.setPosition(offset < 0 ? characterCount() : qMin(offset, characterCount()));
        std::tie(*start, *end) = QAccessible::qAccessibleTextBoundaryHelper(cursor, kind);
        return text(*start, *end);
    }
    QString attributes(int /*offset*/, int* start, int* end) const override
    {
        *start = 0;
        *end = characterCount();
        return {};
    }
    int characterCount() const override { return int(_line.displayText().size()); }
    // Returns the rectangle of the cursor for every offset, because screen magnifiers only follow the cursor.
    QRect characterRect(int /*offset*/) const override
    {
        const QRect caret = _line.inputMethodQuery(Qt::ImCursorRectangle).toRect();
        return caret.translated(_line.mapToGlobal(QPoint()));
    }
    int offsetAtPoint(const QPoint& point) const override { return _line.cursorPositionAt(_line.mapFromGlobal(point)); }
    int cursorPosition() const override { return _line.cursorPosition(); }
    void setCursorPosition(int position) override { _line.setCursorPosition(position); }
    void scrollToSubstring(int /*start*/, int end) override { _line.setCursorPosition(end); }

    int selectionCount() const override { return _line.hasSelectedText() ? 1 : 0; }
    void selection(int /*index*/, int* start, int* end) const override
    {
        *start = qMax(_line.selectionStart(), 0);
        *end = qMax(_line.selectionEnd(), 0);
    }
    void setSelection(int /*index*/, int start, int end) override { _line.setSelection(start, end - start); }
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int /*index*/) override { _line.deselect(); }

    void replaceText(int start, int end, const QString& text) override
    {
        _line.setText(_line.text().replace(start, end - start, text));
    }
    void insertText(int position, const QString& text) override { replaceText(position, position, text); }
    void deleteText(int start, int end) override { replaceText(start, end, {}); }

private:
    QLineEdit& _line;
};

QAccessibleInterface* createInterface(const QString& className, QObject* object)
{
    return className == u"QLineEdit" ? new AccessibleLineEdit(*static_cast<QLineEdit*>(object)) : nullptr;
}

} // namespace

void installAccessibleLineEdit()
{
    QAccessible::installFactory(createInterface);
}
