#pragma once

#include <QObject>
#include <QtQml/qqmlregistration.h>

// Reads what somebody has typed as the number of a page.
class PageIndicatorCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int pageCount MEMBER _pageCount NOTIFY pageCountChanged)

public:
    // A number that is too small or too large means the first or the last page; what is no number, nothing.
    Q_INVOKABLE void submit(const QString& text);

    Q_SIGNAL void pageChanged(int pageNumber);
    Q_SIGNAL void submitted(); // after that, also when it was no number
    Q_SIGNAL void pageCountChanged();

private:
    int _pageCount = 0;
};
