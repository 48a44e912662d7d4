#pragma once

#include <document/IPdfWidget.h>
#include <framework/NotifyBase.h>
#include <framework/Task.h>

#include <QColor>
#include <QPointer>

class ContextDoc;

// One form field while it is filled in: what its control shows, and the way of what the user does there into the
// document. The control is markup, `FormField.qml`.
class DocumentFormField : public NotifyBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made by the viewer.")
    Q_PROPERTY(QString text READ text NOTIFY valueChanged) // typed or chosen
    Q_PROPERTY(QStringList selected READ selected NOTIFY valueChanged) // of the options
    Q_PROPERTY(int current READ current NOTIFY valueChanged) // the option at which the keys are; -1 for none
    Q_PROPERTY(bool isOn READ isOn NOTIFY valueChanged)
    Q_PROPERTY(bool isOpen READ isOpen NOTIFY isOpenChanged) // its control shows the text, not the page
    Q_PROPERTY(Kind kind MEMBER kind CONSTANT)
    Q_PROPERTY(QString name MEMBER name CONSTANT) // for people
    Q_PROPERTY(QString choice MEMBER choice CONSTANT) // of a radio button: what tells it from the others
    Q_PROPERTY(bool isReadonly MEMBER isReadonly CONSTANT)
    Q_PROPERTY(QStringList options MEMBER options CONSTANT)
    Q_PROPERTY(int alignment MEMBER alignment CONSTANT)
    Q_PROPERTY(int maxLength READ maxLength NOTIFY maxLengthChanged)
    Q_PROPERTY(int cells MEMBER cells CONSTANT) // one for each letter; 0 for a text that runs
    Q_PROPERTY(bool takesOwnText MEMBER takesOwnText CONSTANT) // beside the options
    Q_PROPERTY(bool isSpellChecked MEMBER isSpellChecked CONSTANT)
    Q_PROPERTY(double fontSize MEMBER fontSize CONSTANT)
    Q_PROPERTY(double characterSpacing MEMBER characterSpacing CONSTANT)
    Q_PROPERTY(QColor background MEMBER background CONSTANT)
    Q_PROPERTY(QColor foreground MEMBER foreground CONSTANT)
    Q_PROPERTY(double strokeThickness MEMBER strokeThickness CONSTANT)

public:
    enum Kind { Line, Lines, Password, CheckBox, RadioButton, ComboBox, List, Signature };
    Q_ENUM(Kind)

    // Null for a field that cannot be filled in here.
    static std::shared_ptr<DocumentFormField> create(
        std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfWidget> widget);
    DocumentFormField(std::shared_ptr<ContextDoc> document, std::shared_ptr<IPdfWidget> widget, Kind kind);

    const std::shared_ptr<IPdfWidget>& widget() const { return _widget; }
    // Flattened, or deleted with its page. Nobody misses what is still typed there.
    bool isGone() const { return _widget->objectState() != PdfObjectState::Attached; }

    Kind kind;
    QString name;
    QString choice;
    bool isReadonly = false;
    QStringList options;
    int alignment = Qt::AlignLeft;
    int limit = 0; // of the text's length; 0 for none
    int cells = 0;
    bool takesOwnText = false;
    bool isSpellChecked = false;
    double fontSize = 12;
    double characterSpacing = 0;
    QColor background;
    QColor foreground;
    double strokeThickness = 0;

    QString text() const;
    QStringList selected() const;
    int current() const;
    bool isOn() const;
    bool isOpen() const { return _isOpen; }
    // A text that was too long before may stay so, but not grow.
    int maxLength() const;
    // Something is drawn on a field for a signature, which the page shows better than the control.
    void setIsSigned(bool isSigned);

    Q_INVOKABLE void enter() { setIsOpen(true); }
    Q_INVOKABLE void leave() { left(); }
    void setIsOpen(bool isOpen);
    // The user has typed: it goes into the document when he pauses or leaves the field, as one step of its history.
    Q_INVOKABLE void type(const QString& text);
    // Where several options may be chosen, one that is chosen already is let go.
    Q_INVOKABLE void choose(const QString& option);
    Q_INVOKABLE void chooseNone() { select({}); }
    // Moves the keys to another option. It is chosen with them, unless several may be.
    Q_INVOKABLE void moveTo(int option);
    // A box is ticked or cleared, a radio button chosen, a box of options opened, a signature asked for or selected;
    // the others stay as they are.
    Q_INVOKABLE void press();
    // Undoes what the last press has ticked or chosen, unless another edit has followed.
    Task<> retractPress();
    // To the next field, or to the one before.
    Q_INVOKABLE void moveOn(int way) { movedOn(way); }

    Event<> left;
    Event<int> movedOn;
    Event<> signing; // the user pressed a signature field
    // With what the user is to know.
    Event<const QString&> failed;

    // Done when all that was typed or chosen is in the document. A failure keeps what was typed, and is told by
    // `failed`, too.
    Task<> commit();
    static Task<bool> withoutFailure(Task<> commit);
    // The same for somebody who is done with the field: what he types there next is a step of its own. False when it
    // failed.
    Task<bool> end();

    Q_SIGNAL void valueChanged();
    Q_SIGNAL void maxLengthChanged();
    Q_SIGNAL void isOpenChanged();
    Q_SIGNAL void opened(); // the user wants to see the options

private:
    QString storedText() const;
    void onModified();
    void select(std::vector<QString> options);
    void turn(bool isOn);
    Task<> write();
    Task<> change(Task<> edit);

    std::shared_ptr<ContextDoc> _document;
    std::shared_ptr<IPdfWidget> _widget;
    Subscription _modified;
    int _current = 0; // where several options may be chosen
    bool _isSigned = false;
    bool _isOpen = false;
    std::optional<QString> _typed; // and not in the document yet
    std::optional<Task<>> _writing;
    std::optional<std::vector<QString>> _chosen; // and not in the document yet
    std::optional<Task<>> _change; // the last one that was not typed
    int _changeCount = 0; // of those that are under way
    quint64 _pressStep = 0; // history step of the last press, or 0
    quint64 _step = 0; // that wrote what was typed since the field was entered
};
