#pragma once

#include <QDBusMessage>
#include <QObject>

// Gives the program dark colours while the user wants the desktop dark. Qt knows them only on some desktops.
class ColorScheme : public QObject {
    Q_OBJECT

public:
    ColorScheme();

private:
    Q_SLOT void onSettingChanged(const QDBusMessage& change);
    void show(QVariant wanted);

    bool _hasBeenDark = false;
};
