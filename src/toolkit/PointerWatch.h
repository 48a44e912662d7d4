#pragma once

#include <QGuiApplication>
#include <qqml.h>

// Reports whether the pointer is resting, that is, has not moved since the last press of a button or key. An item that
// appears below a resting pointer must not show a hover effect, because the user has not pointed at it.
class PointerWatch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool isResting READ isResting NOTIFY isRestingChanged)
    Q_PROPERTY(bool isByFinger READ isByFinger NOTIFY isByFingerChanged) // the last press was a touch
    // Whether the last press was a touch that was canceled. Such a press must have no effect.
    Q_PROPERTY(bool isTouchCanceled READ isTouchCanceled NOTIFY isTouchCanceledChanged)

public:
    PointerWatch() { qGuiApp->installEventFilter(this); }

    bool isResting() const { return _isResting; }
    bool isByFinger() const { return _isByFinger; }
    bool isTouchCanceled() const { return _isTouchCanceled; }

    Q_SIGNAL void isRestingChanged();
    Q_SIGNAL void isByFingerChanged();
    Q_SIGNAL void isTouchCanceledChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (!watched->isWindowType())
            return false;
        switch (event->type()) {
        case QEvent::TouchCancel:
            setIsTouchCanceled(true);
            return false;
        case QEvent::TouchUpdate: // a new finger may arrive while the canceled one is still on the screen
            if (static_cast<QTouchEvent*>(event)->touchPointStates() & QEventPoint::Pressed) {
                setIsByFinger(true);
                setIsTouchCanceled(false);
            }
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::TabletPress:
        case QEvent::TouchBegin:
            setIsByFinger(event->type() == QEvent::TouchBegin);
            setIsTouchCanceled(false);
            [[fallthrough]];
        case QEvent::KeyPress:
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
    void setIsByFinger(bool isByFinger)
    {
        if (std::exchange(_isByFinger, isByFinger) != isByFinger)
            Q_EMIT isByFingerChanged();
    }
    void setIsTouchCanceled(bool isCanceled)
    {
        if (std::exchange(_isTouchCanceled, isCanceled) != isCanceled)
            Q_EMIT isTouchCanceledChanged();
    }

    bool _isResting = false;
    bool _isByFinger = false;
    bool _isTouchCanceled = false;
};
