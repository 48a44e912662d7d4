#include <reporting/CampaignMessages.h>

#include <QJsonArray>

namespace campaign {

namespace {

// A JSON value. Empty values become undefined, and are not sent.
class Value {
public:
    Value(const QString& text) : json(text.isEmpty() ? QJsonValue(QJsonValue::Undefined) : QJsonValue(text)) { }
    Value(const QDateTime& time) : Value(time.isValid() ? time.toUTC().toString(Qt::ISODateWithMs) : QString()) { }
    Value(const QJsonObject& record) : json(record.isEmpty() ? QJsonValue(QJsonValue::Undefined) : QJsonValue(record))
    {
    }
    template <class T>
    Value(const std::optional<T>& value) : json(value ? QJsonValue(*value) : QJsonValue(QJsonValue::Undefined))
    {
    }

    QJsonValue json;
};

QJsonObject record(std::initializer_list<std::pair<const char*, Value>> entries)
{
    QJsonObject result;
    for (const auto& [key, value] : entries)
        if (!value.json.isUndefined())
            result.insert(QLatin1String(key), value.json);
    return result;
}

QJsonObject toJson(const Address& address)
{
    return record({{"city", address.city}, {"country", address.country}, {"postalCode", address.postalCode},
        {"state", address.state}, {"street", address.street}});
}

QJsonObject toJson(const UserTraits& user)
{
    return record({{"id", user.userId}, {"firstName", user.firstName}, {"lastName", user.lastName},
        {"email", user.email}, {"name", user.name}, {"address", toJson(user.address)}, {"age", user.age},
        {"avatar", user.avatar}, {"birthday", user.birthday}, {"createdAt", user.createdAt},
        {"description", user.description}, {"gender", user.gender}, {"phone", user.phoneNumber}, {"title", user.title},
        {"username", user.username}, {"website", user.website}, {"lastRequestAt", user.lastRequestAt},
        {"revenue", user.revenue}, {"monthlySpend", user.companyMonthlySpend}, {"plan", user.companyPlan},
        {"company", user.company}, {"pdfIndustry", user.pdfIndustry}, {"pdfActivePen", user.pdfActivePen},
        {"pdfCompletedWalkthrough", user.pdfCompletedWalkthrough}});
}

QJsonObject toJson(const GroupTraits& group)
{
    return record({{"address", toJson(group.address)}, {"avatar", group.avatar}, {"createdAt", group.createdAt},
        {"description", group.description}, {"email", group.email}, {"employees", group.employees},
        {"id", group.groupId}, {"industry", group.industry}, {"name", group.name}, {"phone", group.phone},
        {"website", group.website}});
}

QJsonObject toJson(const TrackActionData& data)
{
    return record({{"name", data.name}, {"revenue", data.revenue}, {"currency", data.currency}, {"value", data.value},
        {"email", data.email}});
}

QJsonObject toJson(const Page& page)
{
    return record({{"hash", page.hash}, {"path", page.path}, {"referrer", page.referrer}, {"search", page.search},
        {"title", page.title}, {"url", page.url}});
}

QJsonObject toJson(const Device& device)
{
    return record(
        {{"name", device.name}, {"manufacturer", device.manufacturer}, {"model", device.model}, {"id", device.deviceId},
            {"type", device.type}, {"version", device.version}, {"adTrackingEnabled", device.adTrackingEnabled}});
}

QJsonObject toJson(const Location& location)
{
    return record({{"city", location.city}, {"country", location.country}, {"region", location.region},
        {"latitude", location.latitude}, {"longitude", location.longitude}, {"speed", location.speed}});
}

QJsonObject toJson(const Context& context)
{
    const auto& [name, source, medium, term, content] = context.campaign;
    const auto& [carrier, bluetooth, celular, wifi] = context.network;
    const auto& [referrerType, referrerName, referrerUrl, referrerLink] = context.referrer;
    const auto& [density, height, width] = context.screen;
    return record({{"active", context.active},
        {"app", record({{"name", context.app.name}, {"version", context.app.version}, {"build", context.app.build}})},
        {"campaign",
            record({{"name", name}, {"source", source}, {"medium", medium}, {"term", term}, {"content", content}})},
        {"device", toJson(context.device)}, {"ip", context.ipAddress}, {"locale", context.locale},
        {"location", toJson(context.location)},
        {"network", record({{"carrier", carrier}, {"bluetooth", bluetooth}, {"celular", celular}, {"wifi", wifi}})},
        {"os", record({{"name", context.os.name}, {"version", context.os.version}})}, {"page", toJson(context.page)},
        {"referrer",
            record({{"type", referrerType}, {"name", referrerName}, {"url", referrerUrl}, {"link", referrerLink}})},
        {"screen", record({{"density", density}, {"height", height}, {"width", width}})},
        {"timezone", context.timezone}, {"userAgent", context.userAgent}});
}

QJsonObject toJson(const VeroIntegration& vero)
{
    const bool isAdded = vero.action == VeroIntegration::TagActions::Add;
    QJsonObject tags = record({{"id", vero.userId}});
    tags[u"action"] = isAdded ? "add" : "remove";
    tags[u"values"] = QJsonArray::fromStringList(vero.tags);
    return {{"tags", tags}};
}

QJsonObject toJson(const Integration& integration)
{
    return record({{"All", integration.all}, {"GoogleAnalytics", integration.googleAnalytics},
        {"Intercom", integration.intercom}, {"KissMetrics", integration.kissMetrics},
        {"MixPanel", integration.mixPanel}, {"Vero", integration.vero ? toJson(*integration.vero) : QJsonObject()}});
}

QJsonObject message(const char* type, const Message& message, QJsonObject content)
{
    const auto common = record({{"userId", message.userId}, {"anonymousId", message.anonymousId},
        {"timestamp", message.timeStamp.value_or(QDateTime())}, {"context", toJson(message.context)},
        {"integrations", toJson(message.integration)}});
    for (auto entry = common.begin(); entry != common.end(); ++entry)
        if (!content.contains(entry.key()))
            content.insert(entry.key(), entry.value());
    content[u"type"] = QLatin1String(type);
    return content;
}

} // namespace

QJsonObject toJson(const SetUserMessage& user)
{
    return message("identify", user, {{"traits", toJson(user.data)}});
}

QJsonObject toJson(const SetGroupMessage& group)
{
    return message("group", group, {{"groupId", group.groupId}, {"traits", toJson(group.data)}});
}

QJsonObject toJson(const SetAliasMessage& alias)
{
    return message("alias", alias, {{"previousId", alias.userId}, {"userId", alias.userAlias}});
}

QJsonObject toJson(const TrackActionMessage& action)
{
    return message("track", action, {{"event", action.eventName}, {"properties", toJson(action.data)}});
}

QJsonObject toJson(const TrackPageMessage& page)
{
    const auto& [name, path, referrer, search, title, url] = page.data;
    const auto properties = record(
        {{"name", name}, {"path", path}, {"referrer", referrer}, {"search", search}, {"title", title}, {"url", url}});
    return message("page", page, {{"name", page.eventName}, {"properties", properties}});
}

QJsonObject toJson(const TrackScreenMessage& screen)
{
    return message(
        "screen", screen, {{"name", screen.eventName}, {"properties", record({{"name", screen.data.name}})}});
}

} // namespace campaign
