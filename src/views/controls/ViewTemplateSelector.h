#pragma once

#include <views/controls/AdaptiveContentBase.h>

// Delegate for lists with several types of view models. Shows each item in the view of its type. Does not activate the
// items.
class ViewTemplateSelector : public AdaptiveContentBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QObject* item READ item WRITE setItem NOTIFY itemChanged REQUIRED)
    // Creates the content for items without a view.
    Q_PROPERTY(QQmlComponent* fallbackTemplate MEMBER _fallbackTemplate)

public:
    QObject* item() const { return _item; }
    void setItem(QObject* item);

    Q_SIGNAL void itemChanged();

protected:
    void componentComplete() override;

private:
    void update();

    QPointer<QObject> _item;
    QPointer<QQmlComponent> _fallbackTemplate;
    QString _shownView;
};
