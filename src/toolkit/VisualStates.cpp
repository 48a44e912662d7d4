#include <toolkit/ViewHelpers.h>
#include <toolkit/VisualStates.h>

#include <QQmlEngine>
#include <QQmlExpression>
#include <QQmlListReference>

void VisualStates::setGroup(QObject* group)
{
    _group = group;
    show();
}

void VisualStates::setPrefix(const QString& prefix)
{
    set(_prefix, prefix);
}

void VisualStates::setState(const QVariant& state)
{
    set(_state, state);
}

void VisualStates::setType(const QString& type)
{
    set(_type, type);
}

void VisualStates::componentComplete()
{
    show(); // earlier calls had no effect if the states of the group did not exist yet
    _isComplete = true;
}

QString VisualStates::stateName(QObject* group) const
{
    if (_state.metaType() == QMetaType::fromType<bool>())
        return _prefix + (_state.toBool() ? "True" : "False");
    if (_type.isEmpty())
        return _prefix + _state.toString();
    const QQmlListReference states(group, "states");
    for (qsizetype i = 0; i < states.count(); ++i) {
        const QString name = states.at(i)->property("name").toString();
        if (!name.startsWith(_prefix))
            continue;
        QQmlExpression member(qmlContext(this), nullptr, _type + u'.' + name.sliced(_prefix.size()));
        if (const QVariant value = member.evaluate(); value.isValid() && value.toInt() == _state.toInt())
            return name;
    }
    return {};
}

void VisualStates::show()
{
    QObject* const group = _group ? _group.get() : parent();
    if (!group || !_state.isValid())
        return;
    const QString name = stateName(group);
    if (!hasState(group, name))
        return;
    if (!_isComplete || !_isQueueEnabled) {
        group->setProperty("state", name); // at once, without waiting for running transitions
        return;
    }
    _pendingStates.push_back(name);
    if (!_isPlaying)
        play(group).forget();
}

Task<> VisualStates::play(QPointer<QObject> group)
{
    const QPointer<VisualStates> self(this);
    _isPlaying = true;
    while (self && !_pendingStates.empty()) {
        const QString name = std::exchange(_pendingStates.front(), {});
        _pendingStates.pop_front();
        co_await gotoStateAsync(group, name);
    }
    if (self)
        _isPlaying = false;
}
