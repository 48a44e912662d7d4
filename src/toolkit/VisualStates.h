#pragma once

#include <framework/Task.h>

#include <deque>
#include <QPointer>
#include <QQmlParserStatus>
#include <QtQml/qqmlregistration.h>
#include <QVariant>

// Keeps an item, or a StateGroup, in the state that is named after a value: MenuPinFull while the value is Full and the
// prefix MenuPin. A value without a state changes nothing. Quick changes play one after the other.
//
//     VisualStates { group: pinStates; prefix: "MenuPin"; state: menu.pinningState.value; type: "MainMenuVisibility" }
class VisualStates : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ELEMENT
    Q_INTERFACES(QQmlParserStatus)
    // The item that this one stands in, unless told.
    Q_PROPERTY(QObject* group MEMBER _group WRITE setGroup)
    Q_PROPERTY(QString prefix MEMBER _prefix WRITE setPrefix)
    // A text, true or false (states "True" and "False"), or a member of an enumeration.
    Q_PROPERTY(QVariant state MEMBER _state WRITE setState)
    // The enumeration, as this markup file calls it: of its members, bindings hand over the bare numbers.
    Q_PROPERTY(QString type MEMBER _type WRITE setType)
    Q_PROPERTY(bool queueEnabled MEMBER _isQueueEnabled)

public:
    void setGroup(QObject* group);
    void setPrefix(const QString& prefix);
    void setState(const QVariant& state);
    void setType(const QString& type);

protected:
    void classBegin() override { }
    void componentComplete() override;

private:
    template <class T> void set(T& field, const T& value)
    {
        field = value;
        show();
    }
    void show();
    QString stateName(QObject* group) const;
    Task<> play(QPointer<QObject> group);

    QPointer<QObject> _group;
    QString _prefix;
    QVariant _state;
    QString _type;
    bool _isQueueEnabled = true;
    bool _isComplete = false;

    std::deque<QString> _waiting;
    bool _isPlaying = false;
};
