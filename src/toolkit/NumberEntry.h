#pragma once

#include <optional>
#include <QObject>
#include <QtQml/qqmlregistration.h>

// What the user types into a box that only ever holds a number within bounds.
class NumberEntry : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(double value MEMBER value) // the one that counts now
    Q_PROPERTY(double from MEMBER from NOTIFY boundsChanged)
    Q_PROPERTY(double to MEMBER to NOTIFY boundsChanged)

public:
    double value = 0;
    double from = -2147483648.0;
    double to = 2147483647.0;

    // A whole number is taken while it is being typed. These give the text to show now, and tell a new number.
    Q_INVOKABLE QString type(const QString& text);
    Q_INVOKABLE QString leave(const QString& text); // what is too short for the bounds can no longer grow
    Q_INVOKABLE QString step(const QString& text, int by);

    // A number with a fraction is taken on Enter and on leaving. One outside the bounds becomes the bound, which is
    // taken only the next time: the user sees it first.
    Q_INVOKABLE QString commit(const QString& text);

    Q_INVOKABLE static QString print(double number);
    static std::optional<double> read(const QString& text); // also with a fraction

    Q_SIGNAL void boundsChanged();
    Q_SIGNAL void edited(double number);

private:
    QString take(double number);
    bool canGrow(double number) const;
};
