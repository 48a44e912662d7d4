#pragma once

#include <QPointer>
#include <QQmlParserStatus>
#include <QQuickItem>
#include <QTimer>
#include <QtQml/qqmlregistration.h>

// Makes a form of the panel it stands in: Enter anywhere in it runs the submit button, other keys other buttons. A
// press elsewhere while somebody types leaves the field, so that its text counts, and submits nothing.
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
    // Presses the submit button, if it can be pressed. What is being typed is written first. The focus stays.
    Q_INVOKABLE void submit();

protected:
    void classBegin() override { }
    void componentComplete() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QQuickItem* panel() const { return qobject_cast<QQuickItem*>(parent()); }
    bool handleKey(int key, bool isHeld);
    void focusAndPress(QQuickItem* button);
    void writeField();
    void followWindow(QQuickWindow* window);
    void followFocus();
    void leaveFieldSoon(const QPointF& press);

    QPointer<QQuickWindow> _window;
    QPointer<QQuickItem> _field; // that somebody types into
    QPointer<QQuickItem> _choice; // that has the focus: it would keep Enter for itself, also while its list is closed
};

// What stands in a control to give it a part in the form around it.
class FormElement : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ANONYMOUS
    Q_INTERFACES(QQmlParserStatus)

public:
    QQuickItem* element() const { return qobject_cast<QQuickItem*>(parent()); }
    // The nearest one around the control, or null.
    Form* form() const;

protected:
    void classBegin() override { }
    void componentComplete() override { }
    Q_SLOT void submitForm();
};

// The button of a key.
class FormButton : public FormElement {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int key MEMBER key)

public:
    int key = 0;
};

// The button of Enter; of several, the last one.
class FormSubmit : public FormButton {
    Q_OBJECT
    QML_ELEMENT
};

// Submits once nobody has typed into the field for that long; never without a delay.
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

// Submits with each change of a switch or a tick.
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
