#include <toolkit/FocusKeeper.h>

#include <QQuickItem>

FocusKeeper::FocusKeeper(QQuickWindow& window) : _window(window)
{
    connect(&window, &QQuickWindow::activeFocusItemChanged, this, &FocusKeeper::follow);
    follow();
}

void FocusKeeper::follow()
{
    if (_focused)
        _focused->disconnect(this);
    _focused = _window.activeFocusItem();
    if (!_focused)
        return;
    connect(_focused, &QQuickItem::visibleChanged, this, &FocusKeeper::leaveHidden);
    leaveHidden();
}

void FocusKeeper::leaveHidden()
{
    QList<QQuickItem*> hidden; // the panel first: in it, the field stays the chosen one
    for (auto* item = _focused.get(); item && !item->isVisible(); item = item->parentItem())
        hidden.prepend(item);
    for (auto* item : hidden)
        if (item->hasActiveFocus())
            item->setFocus(false);
}
