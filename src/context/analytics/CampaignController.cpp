#include <context/analytics/CampaignController.h>
#include <context/settings/ISettings.h>
#include <framework/Logger.h>
#include <framework/Texts.h>
#include <services/ICampaignService.h>
#include <services/ICryptoService.h>

#include <QRegularExpression>
#include <QtEndian>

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

void CampaignController::triggerUpdateCampaign()
{
    const auto update = updateCampaign();
    // An update that finishes immediately is covered by an earlier one, which may still be waiting. `_lastUpdate` must
    // keep the earlier one, because `onSuspend` waits for it.
    if (!update.isDone())
        _lastUpdate = update;
}

// Sends a delayed update now, because the program may end before its delay is over.
Task<> CampaignController::onSuspend()
{
    _throttler.endWindow();
    return _lastUpdate;
}

// Sends the user's details and, if it has changed, the subscription. After a failure, the next update sends both again.
Task<> CampaignController::updateCampaign()
{
    if (!co_await _throttler.requestExecute())
        co_return;
    const auto service = serviceFactory().createCampaignService();
    if (!service)
        co_return;
    ISettings& settings = context().settings();
    const QString email = settings.userEmail.value();
    const QString userId = isValidEmailAddress(email) ? fromEmailToUserId(email, 64) : QString();
    const QString storedId = settings.campaignSubscriptionId.value();
    const bool isSubscribed = settings.userIsSubscribed.value();
    const bool isSubscriptionNew = settings.userIsSubscribedChanged.value() || storedId.isEmpty();
    // If the user has changed the email address and unsubscribes, the subscription of the old address must end, too.
    const bool endsOldSubscription = isSubscriptionNew && !isSubscribed && !storedId.isEmpty() && storedId != userId;
    if (userId.isEmpty() && !endsOldSubscription)
        co_return;

    const CampaignUserInfo info{email, settings.userFirstName(), settings.userLastName(), settings.userIndustry.value(),
        settings.userCompany.value(), settings.userUsingPen.value(), settings.userSeenWalkthrough.value()};
    try {
        if (endsOldSubscription)
            co_await service->unsubscribeUser(storedId);
        if (!userId.isEmpty()) {
            co_await service->identifyUser(userId, info, storedId.isEmpty());
            if (isSubscriptionNew)
                co_await (isSubscribed ? service->subscribeUser(userId) : service->unsubscribeUser(userId));
        }
    } catch (...) {
        Logger::write(std::current_exception(), true);
        co_return;
    }
    co_await toUi();
    if (!userId.isEmpty())
        settings.campaignSubscriptionId.set(userId);
    if (settings.userIsSubscribed.value() == isSubscribed) // the user may have changed it again meanwhile
        settings.userIsSubscribedChanged.set(false);
}
