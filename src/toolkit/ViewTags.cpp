#include <framework/Errors.h>
#include <toolkit/ViewTags.h>

#include <QHash>
#include <QQuickWindow>

namespace {

using Action = std::function<void(QQuickItem&)>;

QHash<QString, QPointer<QQuickItem>>& elements()
{
    static QHash<QString, QPointer<QQuickItem>> byTag;
    return byTag;
}

QHash<QString, std::vector<Action>>& pendingActions()
{
    static QHash<QString, std::vector<Action>> byTag;
    return byTag;
}

} // namespace

void ViewTags::execute(const QString& tag, Action action)
{
    if (tag.isEmpty())
        throw MissingArgumentError(QStringLiteral("tag"));
    if (const auto element = elements().value(tag))
        action(*element);
    else
        pendingActions()[tag].push_back(std::move(action));
}

void ViewTags::focus(const QString& tag)
{
    execute(tag, [](QQuickItem& element) {
        // A new element can only get the focus after its view is complete.
        QMetaObject::invokeMethod(
            &element,
            [&element] {
                element.forceActiveFocus(Qt::ShortcutFocusReason);
                if (element.metaObject()->indexOfMethod("selectAll()") >= 0) // so that typing replaces the text
                    QMetaObject::invokeMethod(&element, "selectAll");
            },
            Qt::QueuedConnection);
    });
}

ViewTag::~ViewTag()
{
    unregister();
}

void ViewTag::componentComplete()
{
    _element = qobject_cast<QQuickItem*>(parent());
    if (!_element)
        return;
    connect(_element, &QQuickItem::windowChanged, this, &ViewTag::onWindowChanged);
    onWindowChanged();
}

void ViewTag::onWindowChanged()
{
    if (!_element->window())
        return unregister();
    elements()[_tag] = _element;
    for (const auto& action : pendingActions().take(_tag))
        action(*_element);
}

void ViewTag::unregister()
{
    if (elements().value(_tag) == _element)
        elements().remove(_tag);
}
