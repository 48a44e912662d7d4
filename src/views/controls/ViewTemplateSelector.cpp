#include <views/controls/ViewTemplateSelector.h>

void ViewTemplateSelector::setItem(QObject* item)
{
    if (_item == item)
        return;
    _item = item;
    Q_EMIT itemChanged();
    if (isComponentComplete())
        update();
}

void ViewTemplateSelector::componentComplete()
{
    AdaptiveContentBase::componentComplete();
    update();
}

void ViewTemplateSelector::update()
{
    const QString name = _item ? viewNameOf(_item) : QString();
    const QString old = std::exchange(_shownView, name);
    if (!_item)
        return apply(nullptr, nullptr);
    if (content() && name == old && !name.isEmpty()) // the list has reused the delegate
        return setContentViewModel(_item);
    showView(name, _item, _fallbackTemplate);
}
