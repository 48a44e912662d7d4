#pragma once

#include <optional>
#include <QDateTime>
#include <QJsonObject>
#include <QStringList>

// Messages to the service that manages the mailing lists. Empty texts, missing values and objects without any value are
// not sent.
namespace campaign {

struct Address {
    QString city, country, postalCode, state, street;
};

struct UserTraits {
    QString userId, firstName, lastName, email, name;
    Address address;
    std::optional<int> age;
    QString avatar;
    QDateTime birthday, createdAt;
    QString description, gender, phoneNumber, title, username, website, lastRequestAt, revenue, companyMonthlySpend,
        companyPlan, company;
    QString pdfIndustry, pdfActivePen, pdfCompletedWalkthrough; // specific to this program
};

struct GroupTraits {
    Address address;
    QString avatar;
    QDateTime createdAt;
    QString description, email, employees, groupId, industry, name, phone, website;
};

struct TrackActionData {
    QString name;
    std::optional<double> revenue;
    QString currency;
    std::optional<double> value;
    QString email;
};

struct TrackPageData {
    QString name, path, referrer, search, title, url;
};

struct TrackScreenData {
    QString name;
};

struct App {
    QString name, version, build;
};
struct Campaign {
    QString name, source, medium, term, content;
};
struct Device {
    QString name, manufacturer, model, deviceId, type, version;
    std::optional<bool> adTrackingEnabled;
};
struct Location {
    QString city, country, region;
    std::optional<double> latitude, longitude, speed;
};
struct Network {
    QString carrier;
    std::optional<bool> bluetooth, celular, wifi;
};
struct OperatingSystem {
    QString name, version;
};
struct Page {
    QString hash, path, referrer, search, title, url;
};
struct Referrer {
    QString type, name, url, link;
};
struct Screen {
    std::optional<int> density, height, width;
};

struct Context {
    std::optional<bool> active;
    App app;
    Campaign campaign;
    Device device;
    QString ipAddress, locale;
    Location location;
    Network network;
    OperatingSystem os;
    Page page;
    Referrer referrer;
    Screen screen;
    QString timezone, userAgent;
};

// Adds or removes tags, by which a mailing service selects its recipients.
struct VeroIntegration {
    enum class TagActions { Add = 0, Remove = 1 };

    QString userId;
    TagActions action = TagActions::Add;
    QStringList tags;
};

// The services to which a message is passed on.
struct Integration {
    std::optional<bool> all = true;
    std::optional<bool> googleAnalytics, intercom, kissMetrics, mixPanel;
    std::optional<VeroIntegration> vero;
};

struct Message {
    QString userId, anonymousId;
    std::optional<QDateTime> timeStamp;
    Context context;
    Integration integration;
};

struct SetUserMessage : Message {
    UserTraits data;
};
struct SetGroupMessage : Message {
    QString groupId;
    GroupTraits data;
};
struct SetAliasMessage : Message { // `userId` is the previous id
    QString userAlias;
};
struct TrackActionMessage : Message {
    QString eventName;
    TrackActionData data;
};
struct TrackPageMessage : Message {
    QString eventName;
    TrackPageData data;
};
struct TrackScreenMessage : Message {
    QString eventName;
    TrackScreenData data;
};

QJsonObject toJson(const SetUserMessage& message);
QJsonObject toJson(const SetGroupMessage& message);
QJsonObject toJson(const SetAliasMessage& message);
QJsonObject toJson(const TrackActionMessage& message);
QJsonObject toJson(const TrackPageMessage& message);
QJsonObject toJson(const TrackScreenMessage& message);

} // namespace campaign
