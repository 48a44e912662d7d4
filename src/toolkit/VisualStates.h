#pragma once

#include <framework/Task.h>

#include <deque>
#include <QPointer>
#include <QQmlParserStatus>
#include <QtQml/qqmlregistration.h>
#include <QVariant>

// Binds the state of an item or StateGroup to a value. The name of the state consists of the prefix and the value, for
// example MenuPinFull for the prefix MenuPin and the value Full. A value without such a state changes nothing. If the
// value changes quickly, the transitions run one after the other.
//
//     VisualStates { group: pinStates; prefix: "MenuPin"; state: menu.pinningState.value; type: "MainMenuVisibility" }
class VisualStates : public QObject, public QQmlParserStatus {
    Q_OBJECT
    QML_ELEMENT
    Q_INTERFACES(QQmlParserStatus)
    // The parent item by default.
    Q_PROPERTY(QObject* group MEMBER _group WRITE setGroup)
    Q_PROPERTY(QString prefix MEMBER _prefix WRITE setPrefix)
    // A string, a bool (states "True" and "False"), or a value of an enumeration.
    Q_PROPERTY(QVariant state MEMBER _state WRITE setState)
    // Name of the enumeration, as used in QML. It is required because bindings pass enumeration values as numbers.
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

    std::deque<QString> _pendingStates;
    bool _isPlaying = false;
};
