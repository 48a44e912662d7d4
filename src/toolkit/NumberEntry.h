#pragma once

#include <optional>
#include <QObject>
#include <QtQml/qqmlregistration.h>

// Checks what the user types into a number field with a minimum and a maximum.
class NumberEntry : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double value MEMBER value) // the applied number, not what is being typed
    Q_PROPERTY(double from MEMBER from NOTIFY boundsChanged)
    Q_PROPERTY(double to MEMBER to NOTIFY boundsChanged)

public:
    double value = 0;
    double from = -2147483648.0;
    double to = 2147483647.0;

    // `type`, `leave` and `step` are for whole numbers, which are applied while the user types. They return the text to
    // show, and emit `edited` if the number has changed.
    Q_INVOKABLE QString type(const QString& text);
    // Called when the user has pressed Enter or left the field. A number out of bounds is replaced with the closest
    // bound.
    Q_INVOKABLE QString leave(const QString& text);
    Q_INVOKABLE QString step(const QString& text, int by);

    // For numbers with a fraction, which are applied by Enter and when the field loses the focus. Returns the text to
    // show. If a number is out of bounds, returns the closest bound without applying it, so that the user sees it
    // first. The next call applies it.
    Q_INVOKABLE QString commit(const QString& text);

    Q_INVOKABLE static QString print(double number);
    // Parses a number, which may have a fraction. Returns nothing for other text.
    static std::optional<double> read(const QString& text);

    Q_SIGNAL void boundsChanged();
    Q_SIGNAL void edited(double number);

private:
    QString apply(double number);
    bool canGrow(double number) const;
};
