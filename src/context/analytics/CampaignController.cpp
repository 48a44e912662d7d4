#include <context/analytics/CampaignController.h>
#include <context/settings/ISettings.h>
#include <framework/Logger.h>
#include <services/ICampaignService.h>
#include <services/ICryptoService.h>

#include <QRegularExpression>
#include <QtEndian>

namespace {

QString emailPattern()
{
    const QString beyondAscii = R"(\x{A0}-\x{D7FF}\x{F900}-\x{FDCF}\x{FDF0}-\x{FFEF})";
    const QString atom = R"([a-z\d!#$%&'*+\-/=?^_`{|}~)" + beyondAscii + "]+";
    const QString space = R"((([ \t]*\r\n)?[ \t]+)?)";
    const QString quotable = R"(([\x01-\x08\x0B\x0C\x0E-\x1F\x7F\x21\x23-\x5B\x5D-\x7E)" + beyondAscii
        + R"(]|\\[\x01-\x09\x0B\x0C\x0D-\x7F)" + beyondAscii + "])";
    const QString localPart = atom + R"((\.)" + atom + R"()*|")" + '(' + space + quotable + ")*" + space + '"';

    const QString letter = "[a-z" + beyondAscii + ']';
    const QString alphanumeric = R"([a-z\d)" + beyondAscii + ']';
    const QString inner = R"([a-z\d\-._~)" + beyondAscii + "]*";
    const auto label = [&](const QString& edge) { return edge + '(' + inner + edge + ")?"; };
    return "^(" + localPart + ")@" + label(alphanumeric) + R"(\.)" + label(letter) + R"(\.?\z)";
}

Task<> tellService(std::shared_ptr<ICampaignService> service, QString userId, CampaignUserInfo info, bool isNewUser,
    bool isSubscriptionNew, bool isSubscribed)
{
    co_await toPool();
    try {
        service->identifyUser(userId, info, isNewUser);
        if (isSubscriptionNew)
            isSubscribed ? service->subscribeUser(userId) : service->unsubscribeUser(userId);
    } catch (...) {
        Logger::write(std::current_exception(), true);
    }
}

} // namespace

bool CampaignController::isEmail(const QString& text)
{
    static const QRegularExpression pattern(
        emailPattern(), QRegularExpression::CaseInsensitiveOption | QRegularExpression::DontCaptureOption);
    return pattern.match(text).hasMatch();
}

QString CampaignController::fromEmailToUserId(const QString& userEmail, int maxLength)
{
    static const QRegularExpression noWordCharacter(R"(\W)", QRegularExpression::UseUnicodePropertiesOption);
    const auto crypto = serviceFactory().createCryptoService();
    QString id = userEmail.toLower().replace(noWordCharacter, "-");
    if (id.size() > maxLength) {
        const auto number = qFromBigEndian<qint32>(crypto->computeHash(id.toUtf8()).constData());
        id = id.left(50) + '-' + QString::number(qAbs(qint64(number)));
    }
    return crypto->computeHash(id.toUtf8()).toHex();
}

Task<> CampaignController::updateCampaign()
{
    if (!co_await _throttler.requestExecute())
        co_return;
    ISettings& settings = context().settings();
    const QString email = settings.userEmail.value();
    if (!isEmail(email))
        co_return;

    const QString userId = fromEmailToUserId(email, 64);
    const bool isNewUser = settings.campaignSubscriptionId.value().isEmpty();
    const bool isSubscriptionNew = settings.userIsSubscribedChanged.value() || isNewUser;
    settings.userIsSubscribedChanged.set(false);
    settings.campaignSubscriptionId.set(userId);
    CampaignUserInfo info{email, settings.userFirstName(), settings.userLastName(), settings.userIndustry.value(),
        settings.userCompany.value(), settings.userUsingPen.value(), settings.userSeenWalkthrough.value()};
    co_await tellService(serviceFactory().createCampaignService(), userId, std::move(info), isNewUser,
        isSubscriptionNew, settings.userIsSubscribed.value());
}
