#include <framework/Delay.h>
#include <toolkit/ViewHelpers.h>

#include <deque>
#include <QQmlListReference>
#include <QVariantAnimation>

using namespace std::chrono_literals;

namespace {

bool anyOf(QObject* group, const char* list, const char* property, const QVariant& value)
{
    const QQmlListReference members(group, list);
    for (qsizetype i = 0; i < members.count(); ++i)
        if (members.at(i)->property(property) == value)
            return true;
    return false;
}

// Returns the horizontal or vertical scroll position at which an item is visible. `start` and `end` are the edges of
// the item in view coordinates.
double offsetToShow(double offset, double start, double end, double viewSize)
{
    const double shift = qMax(0.0, end - viewSize);
    return offset + qMin(shift, start);
}

double bounded(const QQuickItem* flickable, double offset, const char* origin, const char* contentSize,
    const char* marginBefore, const char* marginAfter, double viewSize)
{
    const auto number = [&](const char* name) { return flickable->property(name).toDouble(); };
    const double first = number(origin) - number(marginBefore);
    const double last = number(origin) + number(contentSize) + number(marginAfter) - viewSize;
    return qBound(first, offset, qMax(first, last));
}

void moveContent(QQuickItem* flickable, const QPointF& position)
{
    flickable->setProperty("contentX", position.x());
    flickable->setProperty("contentY", position.y());
}

} // namespace

QQuickItem* tryFindParent(const QQuickItem* child, const char* type)
{
    auto* item = child->parentItem();
    while (item && !item->inherits(type))
        item = item->parentItem();
    return item;
}

QQuickItem* tryFindChild(const QQuickItem* parent, const char* type)
{
    const auto children = parent->childItems();
    std::deque<QQuickItem*> next(children.begin(), children.end());
    for (; !next.empty(); next.pop_front()) {
        if (next.front()->inherits(type))
            return next.front();
        const auto below = next.front()->childItems();
        next.insert(next.end(), below.begin(), below.end());
    }
    return nullptr;
}

bool hasState(QObject* group, const QString& stateName)
{
    return anyOf(group, "states", "name", stateName);
}

Task<bool> gotoStateAsync(QPointer<QObject> group, QString stateName)
{
    if (!group || !hasState(group, stateName))
        co_return false;
    group->setProperty("state", stateName);
    // Polls, because the class of transitions is private in Qt.
    while (group && anyOf(group, "transitions", "running", true))
        co_await delay(10ms);
    co_return group && group->property("state") == stateName;
}

void scrollIntoView(QQuickItem* flickable, const QQuickItem* item, const QMarginsF& padding, bool useAnimations)
{
    const auto place = item->mapRectToItem(flickable, item->boundingRect()).marginsAdded(padding);
    const QPointF from(flickable->property("contentX").toDouble(), flickable->property("contentY").toDouble());
    const QPointF to(bounded(flickable, offsetToShow(from.x(), place.left(), place.right(), flickable->width()),
                         "originX", "contentWidth", "leftMargin", "rightMargin", flickable->width()),
        bounded(flickable, offsetToShow(from.y(), place.top(), place.bottom(), flickable->height()), "originY",
            "contentHeight", "topMargin", "bottomMargin", flickable->height()));

    const auto name = QStringLiteral("scrollIntoView");
    delete flickable->findChild<QVariantAnimation*>(name, Qt::FindDirectChildrenOnly);
    QMetaObject::invokeMethod(flickable, "cancelFlick");
    if (!useAnimations)
        return moveContent(flickable, to);

    auto* animation = new QVariantAnimation(flickable);
    animation->setObjectName(name);
    animation->setStartValue(from);
    animation->setEndValue(to);
    animation->setEasingCurve(QEasingCurve::OutCubic);
    QObject::connect(animation, &QVariantAnimation::valueChanged, flickable,
        [flickable](const QVariant& value) { moveContent(flickable, value.toPointF()); });
    QObject::connect(flickable, SIGNAL(movementStarted()), animation, SLOT(stop()));
    animation->start(QAbstractAnimation::DeleteWhenStopped);
}
