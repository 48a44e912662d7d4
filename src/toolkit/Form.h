#pragma once

#include <QPointer>
#include <QQmlParserStatus>
#include <QQuickItem>
#include <QTimer>
#include <QtQml/qqmlregistration.h>

// Turns its parent item into a form: Enter in any field presses the submit button, and other keys may press other
// buttons. A press outside of the form takes the focus from a text field, so that the text is applied, but does not
// submit the form.
//
//     Column {
//         Form { }
//         TextBox { value: panel.viewModel.name; FormText { submitDelay: 500 } }
//         PushButton { text: "Search"; FormSubmit { } }
//     }
class Form : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ELEMENT
    Q_INTERFACES(QQmlParserStatus)

public:
    // Applies the text that is being typed, and presses the submit button if it is enabled. Does not change the focus.
    Q_INVOKABLE void submit();

protected:
    void classBegin() override { }
    void componentComplete() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QQuickItem* panel() const { return qobject_cast<QQuickItem*>(parent()); }
    bool handleKey(int key, bool isHeld);
    void focusAndPress(QQuickItem* button);
    void commitField();
    void onWindowChanged(QQuickWindow* window);
    void onFocusChanged();
    void leaveFieldLater(const QPointF& press);

    QPointer<QQuickWindow> _window;
    QPointer<QQuickItem> _field; // focused text field
    QPointer<QQuickItem> _comboBox; // focused combo box, which would consume Enter even while its list is closed
};

// Base of the elements that connect their parent control to the form around it.
class FormElement : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ANONYMOUS
    Q_INTERFACES(QQmlParserStatus)

public:
    QQuickItem* element() const { return qobject_cast<QQuickItem*>(parent()); }
    // Returns the closest form around the control, or null.
    Form* form() const;

protected:
    void classBegin() override { }
    void componentComplete() override { }
    Q_SLOT void submitForm();
};

// Assigns a key to its parent button. The key works in the whole form.
class FormButton : public FormElement {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int key MEMBER key)

public:
    int key = 0;
};

// Marks the submit button, which Enter presses. If there are several, the last one counts.
class FormSubmit : public FormButton {
    Q_OBJECT
    QML_ELEMENT
};

// Submits the form when the user has not typed into the field for `submitDelay` milliseconds. 0 turns this off.
class FormText : public FormElement {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int submitDelay MEMBER submitDelay)

public:
    int submitDelay = 0;

protected:
    void componentComplete() override;

private:
    Q_SLOT void wait();

    QTimer _pause;
};

// Submits the form when a switch or a check box changes, if `submitOnChange` is set.
class FormToggle : public FormElement {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool submitOnChange MEMBER submitOnChange)

public:
    bool submitOnChange = false;

protected:
    void componentComplete() override;

private:
    Q_SLOT void change();
};
