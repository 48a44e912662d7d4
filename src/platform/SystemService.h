#pragma once

#include <QObject>
#include <services/ISystemService.h>

// Provides information about the computer and the desktop, and opens addresses in other programs.
class SystemService : public ISystemService {
public:
    // Product names as stored in the firmware. Unknown fields are empty.
    struct DeviceNames {
        QString manufacturer;
        QString productName;
        QString sku;
        QString modelName;
        QString modelNumber;
    };

    static Task<std::shared_ptr<SystemService>> createService();
    explicit SystemService(const DeviceNames& names);

    bool hasTouch() const override;
    bool hasPen() const override;
    bool hasMouse() const override;
    bool hasKeyboard() const override;
    bool hasInternetAccess() const override;
    QString deviceManufacturer() const override { return _manufacturer; }
    QString deviceModel() const override { return _model; }
    QString deviceFamily() const override;
    QVersionNumber operatingSystemVersion() const override;
    QString architecture() const override;
    QString userAgent() const override;
    QString appId() const override;
    QVersionNumber appVersion() const override;
    QString networkId() const override;
    float dpi() const override;
    double dpiScaleFactor() const override;

    Task<> navigateToUri(QUrl uri) override;
    Task<> navigateToStore() override { return navigateToStore(appId()); }
    Task<> navigateToStore(QString appId) override;
    Task<> navigateToRating() override { return navigateToRating(appId()); }
    Task<> navigateToRating(QString appId) override { return navigateToStore(std::move(appId)); }

private:
    void subscribeToScreen();

    const QString _manufacturer;
    const QString _model;
    // Receiver of the screen's signals. Destroying it disconnects them.
    QObject _screenEvents;
    QMetaObject::Connection _screenConnection;
};
