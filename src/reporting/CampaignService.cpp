#include <reporting/CampaignService.h>

#include <framework/Guard.h>
#include <QJsonDocument>
#include <QNetworkRequest>

using namespace std::chrono_literals;

namespace {

constexpr ReportQueue::Limits limits{.batchCount = 100, .batchSize = 490'000, .entrySize = 32'000, .capacity = 10'000};
const QStringList newUserTags{QStringLiteral("quillmark pdf"), QStringLiteral("quillmark-pdf-news"),
    QStringLiteral("quillmark-news"), QStringLiteral("quillmark-pdf-onboarding")};

ReportQueue::MakePost makePost(const QUrl& address, const QString& writeKey)
{
    return [address, writeKey](const QByteArrayList& batch, const QByteArray&) {
        QNetworkRequest request(address.resolved(QUrl(QStringLiteral("/v1/batch"))));
        request.setHeader(QNetworkRequest::ContentTypeHeader, QStringLiteral("application/json"));
        request.setRawHeader("Authorization", "Basic " + (writeKey + u':').toUtf8().toBase64());
        return ReportQueue::Post{request, R"({"batch":[)" + batch.join(',') + "]}"};
    };
}

QString yesOrNo(bool value)
{
    return value ? QStringLiteral("Yes") : QStringLiteral("No");
}

} // namespace

CampaignService::CampaignService(const QUrl& address, const QString& writeKey, campaign::Context context)
    : _queue(ReportQueue::create(limits, 10s, makePost(address, writeKey))), _context(std::move(context))
{
    Guard::isNotNullOrWhiteSpace(writeKey, "writeKey");
}

Task<> CampaignService::identifyUser(QString userId, CampaignUserInfo info, bool doAddTags)
{
    Guard::isNotNullOrWhiteSpace(userId, "userId");
    campaign::SetUserMessage message;
    message.userId = userId;
    message.context = _context;
    message.data.firstName = info.firstName;
    message.data.lastName = info.lastName;
    message.data.email = info.email;
    message.data.company = info.company;
    message.data.pdfIndustry = info.industry;
    message.data.pdfActivePen = yesOrNo(info.isActivePen);
    message.data.pdfCompletedWalkthrough = yesOrNo(info.hasCompletedWalkthrough);
    if (doAddTags)
        message.integration.vero.emplace().tags = newUserTags;
    co_await send(toJson(message));
    campaign::TrackActionData data;
    data.email = info.email;
    co_await track(userId, QStringLiteral("QuillmarkPDF.UserTracked"), data);
}

Task<> CampaignService::aliasUser(QString newUserId, QString oldUserId)
{
    Guard::isNotNullOrWhiteSpace(newUserId, "newUserId");
    Guard::isNotNullOrWhiteSpace(oldUserId, "oldUserId");
    campaign::SetAliasMessage message;
    message.userId = oldUserId;
    message.userAlias = newUserId;
    co_await send(toJson(message));
}

Task<> CampaignService::track(QString userId, QString eventName, campaign::TrackActionData data)
{
    Guard::isNotNullOrWhiteSpace(userId, "userId");
    campaign::TrackActionMessage message;
    message.userId = userId;
    message.context = _context;
    message.eventName = eventName;
    message.data = data;
    co_await send(toJson(message));
}

// Adds a unique id, so that the service can ignore a message that arrives twice.
Task<> CampaignService::send(QJsonObject message)
{
    message[u"messageId"] = QUuid::createUuid().toString(QUuid::WithoutBraces);
    if (!message.contains(u"timestamp"))
        message[u"timestamp"] = QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs);
    return _queue->add(QJsonDocument(message).toJson(QJsonDocument::Compact));
}
