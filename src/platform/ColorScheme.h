#pragma once

#include <QDBusMessage>
#include <QObject>

// Gives the program a dark palette if the user prefers a dark desktop. Qt supports that only on some desktops.
class ColorScheme : public QObject {
    Q_OBJECT

public:
    ColorScheme();

private:
    Q_SLOT void onSettingChanged(const QDBusMessage& change);
    void applyScheme(QVariant setting);

    bool _hasBeenDark = false;
};
