#pragma once

#include <QObject>
#include <services/ISystemService.h>

// What this computer and its desktop are, and the way to addresses outside the program.
class SystemService : public ISystemService {
public:
    // What the computer says of itself; an unknown field is empty.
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
    void followScreen();

    const QString _manufacturer;
    const QString _model;
    QObject _screenEvents; // its end disconnects them
    QMetaObject::Connection _screenFollowed;
};
