#pragma once

#include <document/IPdfWidget.h>
#include <framework/NotifyBase.h>
#include <framework/Task.h>

#include <QColor>
#include <QPointer>
#include <QQuickTextDocument>

class ContextDoc;

// View model of a form field that is being filled in. Writes the user's input to the document. The control is
// `FormField.qml`.
class DocumentFormField : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made by the viewer.")
    Q_PROPERTY(QString text READ text NOTIFY valueChanged) // content of a text field, or the selected option
    Q_PROPERTY(QStringList selected READ selected NOTIFY valueChanged)
    Q_PROPERTY(int current READ current NOTIFY valueChanged) // index of the option with the keyboard focus; -1 for none
    Q_PROPERTY(bool isOn READ isOn NOTIFY valueChanged)
    Q_PROPERTY(bool isOpen READ isOpen NOTIFY isOpenChanged) // the control covers the page and draws the text
    Q_PROPERTY(Kind kind MEMBER kind CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT) // for screen readers
    Q_PROPERTY(QString optionName MEMBER optionName CONSTANT) // value of a radio button within its group
    Q_PROPERTY(bool isReadonly MEMBER isReadonly CONSTANT)
    Q_PROPERTY(QStringList options MEMBER options CONSTANT)
    Q_PROPERTY(int alignment MEMBER alignment CONSTANT)
    Q_PROPERTY(int maxLength READ maxLength NOTIFY maxLengthChanged)
    Q_PROPERTY(int cells MEMBER cells CONSTANT) // number of cells in a comb field, with one character each; otherwise 0
    Q_PROPERTY(bool isEditable MEMBER isEditable CONSTANT) // accepts text that is not one of the options
    Q_PROPERTY(bool isSpellChecked MEMBER isSpellChecked CONSTANT)
    Q_PROPERTY(double fontSize MEMBER fontSize CONSTANT)
    Q_PROPERTY(double characterSpacing MEMBER characterSpacing CONSTANT)
    Q_PROPERTY(QColor background MEMBER background CONSTANT)
    Q_PROPERTY(QColor foreground MEMBER foreground CONSTANT)
    Q_PROPERTY(double strokeThickness MEMBER strokeThickness CONSTANT)
    Q_PROPERTY(bool canRedo MEMBER canRedo) // set by the control while it can redo edits that the user has undone

public:
    enum Kind { Line, Lines, Password, CheckBox, RadioButton, ComboBox, List, Signature };
    Q_ENUM(Kind)

    // Returns null for fields that cannot be filled in here.
    static std::shared_ptr<DocumentFormField> create(
        std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfWidget> widget);
    DocumentFormField(std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfWidget> widget, Kind kind);

    const std::shared_ptr<IPdfWidget>& widget() const { return _widget; }
    // Whether the field was flattened, or deleted with its page. Its pending input is dropped.
    bool isGone() const { return _widget->objectState() != PdfObjectState::Attached; }

    Kind kind;
    QString name;
    QString optionName;
    bool isReadonly = false;
    QStringList options;
    int alignment = Qt::AlignLeft;
    int fieldMaxLength = 0; // maximum length of the text; 0 for none
    int cells = 0;
    bool isEditable = false;
    bool isSpellChecked = false;
    double fontSize = 12;
    double characterSpacing = 0;
    QColor background;
    QColor foreground;
    double strokeThickness = 0;
    bool canRedo = false;

    QString text() const;
    QStringList selected() const;
    int current() const;
    bool isOn() const;
    bool isOpen() const { return _isOpen; }
    // Returns the maximum length of the text in the control. It is larger than `fieldMaxLength` if the document already
    // contains a longer text, so that this text is not truncated.
    int maxLength() const;
    // Call it when a signature was added to this field, or removed from it. The control of a signed field is
    // transparent, so that the signature is visible.
    void setIsSigned(bool isSigned);

    Q_INVOKABLE void enter() { setIsOpen(true); }
    Q_INVOKABLE void leave() { left(); }
    void setIsOpen(bool isOpen);
    // Call it for each change of the text. The text is written to the document when the user pauses or leaves the
    // field, as one undo step.
    Q_INVOKABLE void type(const QString& text);
    // Removes characters as part of the control's last undo step.
    Q_INVOKABLE void remove(QQuickTextDocument* document, int start, int end) const;
    // Selects an option. In a multi-select list, toggles it.
    Q_INVOKABLE void choose(const QString& option);
    Q_INVOKABLE void chooseNone() { select({}); }
    // Moves the keyboard focus to an option, and also selects it, except in a multi-select list.
    Q_INVOKABLE void moveTo(int option);
    // Toggles a check box, selects a radio button, opens a combo box, or requests or selects a signature. Does nothing
    // for other fields.
    Q_INVOKABLE void press();
    // Undoes the change of the last press, unless another edit has followed. Closes the options of a combo box.
    Task<> retractPress();
    // Moves to the next field (1) or the previous one (-1).
    Q_INVOKABLE void moveOn(int direction) { movedOn(direction); }

    Event<> left;
    Event<int> movedOn;
    Event<> signing; // the user pressed a signature field
    // Emitted with an error message for the user.
    Event<const QString&> failed;

    // Writes all pending input to the document. On failure, keeps the typed text, emits `failed` and throws.
    Task<> commit();
    static Task<bool> withoutFailure(Task<> commit);
    // Like `commit`, but called when the user leaves the field: later input becomes a new undo step. Returns false on
    // failure.
    Task<bool> commitAndLeave();

    Q_SIGNAL void valueChanged();
    Q_SIGNAL void maxLengthChanged();
    Q_SIGNAL void isOpenChanged();
    Q_SIGNAL void opened(); // the user has pressed a combo box, which now has to show its options
    Q_SIGNAL void closed(); // the combo box has to hide its options, because they were opened by accident

private:
    QString storedText() const;
    void onModified();
    void keepReplacedText();
    void select(std::vector<QString> options);
    void setOn(bool isOn);
    Task<> write();
    Task<> change(Task<> edit);

    std::shared_ptr<ContextDoc> _document;
    std::shared_ptr<IPdfWidget> _widget;
    Subscription _modified;
    int _current = 0; // option with the keyboard focus in a multi-select list
    bool _isSigned = false;
    bool _isOpen = false;
    std::optional<QString> _pendingText; // typed text that is not in the document yet
    QString _undoneText; // text that the control can redo, while `canRedo` is set
    bool _isReplaced = false; // the last edit has removed most of the text
    std::optional<Task<>> _writing;
    std::optional<std::vector<QString>> _pendingSelection; // selected options that are not in the document yet
    std::optional<Task<>> _change; // the last edit other than typing
    int _changeCount = 0; // number of edits in progress, other than typing
    quint64 _pressStep = 0; // undo step of the last press, or 0
    quint64 _step = 0; // undo step with the text typed since the field was entered
};
