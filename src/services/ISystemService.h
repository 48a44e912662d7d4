#pragma once

#include <framework/Event.h>
#include <framework/Task.h>

#include <QString>
#include <QUrl>
#include <QVersionNumber>

// Information about the device, the desktop and the program.
class ISystemInfo {
public:
    virtual ~ISystemInfo() = default;

    virtual bool hasTouch() const = 0;
    virtual bool hasPen() const = 0; // some desktops only detect a pen when it is used
    virtual bool hasMouse() const = 0;
    virtual bool hasKeyboard() const = 0;
    virtual bool hasInternetAccess() const = 0;
    virtual QString deviceManufacturer() const = 0;
    virtual QString deviceModel() const = 0;
    virtual QString deviceFamily() const = 0;
    virtual QVersionNumber operatingSystemVersion() const = 0;
    virtual QString architecture() const = 0;
    virtual QString userAgent() const = 0;
    virtual QString appId() const = 0;
    virtual QVersionNumber appVersion() const = 0;
    virtual QString networkId() const = 0; // derived from the active network adapter; empty without one
    virtual float dpi() const = 0;
    virtual double dpiScaleFactor() const = 0; // 1.0 at 96 dpi

    Event<> dpiChanged;
};

class ISystemService : public ISystemInfo {
public:
    // Opens http, https and mailto URLs only.
    virtual Task<> navigateToUri(QUrl uri) = 0;
    // Opens the page of this or another program in the software center.
    virtual Task<> navigateToStore() = 0;
    virtual Task<> navigateToStore(QString appId) = 0;
    virtual Task<> navigateToRating() = 0;
    virtual Task<> navigateToRating(QString appId) = 0;
};
