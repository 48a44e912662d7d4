#pragma once

#include <QGuiApplication>
#include <qqml.h>

// The pointer rests from a press or a key on until it moves again: what comes to lie under it meanwhile, nobody has
// pointed at.
class PointerWatch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool isResting READ isResting NOTIFY isRestingChanged)

public:
    PointerWatch() { qGuiApp->installEventFilter(this); }

    bool isResting() const { return _isResting; }

    Q_SIGNAL void isRestingChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (!watched->isWindowType())
            return false;
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::MouseButtonPress:
        case QEvent::TabletPress:
        case QEvent::TouchBegin:
            setIsResting(true);
            return false;
        case QEvent::MouseMove:
        case QEvent::TabletMove:
            setIsResting(false);
            return false;
        default:
            return false;
        }
    }

private:
    void setIsResting(bool isResting)
    {
        if (std::exchange(_isResting, isResting) != isResting)
            Q_EMIT isRestingChanged();
    }

    bool _isResting = false;
};
