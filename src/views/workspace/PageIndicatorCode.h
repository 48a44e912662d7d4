#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// Reads a page number that the user has entered.
class PageIndicatorCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int pageCount MEMBER _pageCount NOTIFY pageCountChanged)

public:
    // Emits `pageChanged` with the number, limited to the existing pages. Does nothing if the text is not a number.
    Q_INVOKABLE void submit(const QString& text);

    Q_SIGNAL void pageChanged(int pageNumber);
    Q_SIGNAL void submitted(); // emitted after each call of `submit`, even if the text is not a number
    Q_SIGNAL void pageCountChanged();

private:
    int _pageCount = 0;
};
