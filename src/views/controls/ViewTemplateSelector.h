#pragma once

#include <views/controls/AdaptiveContentBase.h>

// Shows an item of a list in the view of its kind: the delegate of a list that holds several kinds of view models. It
// activates nothing.
class ViewTemplateSelector : public AdaptiveContentBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QObject* item READ item WRITE setItem NOTIFY itemChanged REQUIRED)
    // For items that have no view.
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
