#pragma once

#include <QPointer>
#include <QQmlComponent>
#include <QQuickItem>

// Base class of items that create a child item, the content, from a QML component. The content fills this item, and
// determines its implicit size.
class AdaptiveContentBase : public QQuickItem {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QQuickItem* content READ content NOTIFY contentChanged)

public:
    AdaptiveContentBase();
    // Deletes the content before the objects that its bindings refer to.
    ~AdaptiveContentBase() override;

    // Preloads the QML file of a view in the background.
    static std::unique_ptr<QQmlComponent> load(QQmlEngine& engine, const QString& view);

    QQuickItem* content() const { return _content; }

    Q_SIGNAL void contentChanged();

protected:
    // Whether the item is complete, and part of a window.
    bool isLoaded() const { return _isLoaded; }
    virtual void onActivate() { }
    virtual void onDeactivate() { }

    // Returns the name of the view for this view model, as declared with VIEW_MODEL.
    static QString viewNameOf(const QObject* viewModel);

    // Shows the view with this name, and gives it the view model. If there is no such view, shows the item that
    // `fallback` creates instead, or nothing if `fallback` is null. That item gets the view model only if
    // `isFallbackDataBound`. Returns whether the view model was passed on.
    bool showView(const QString& name, QObject* viewModel, QQmlComponent* fallback, bool isFallbackDataBound = true);
    // Shows the item that the template creates, or nothing if the template is null.
    void apply(QQmlComponent* contentTemplate, QObject* viewModel);
    // Keeps the content, and gives it another view model.
    void setContentViewModel(QObject* viewModel);

    void componentComplete() override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    void setContent(QQuickItem* content);
    void setIsLoaded(bool isLoaded);
    void updateImplicitSize();

    QPointer<QQuickItem> _content;
    bool _isLoaded = false;
};
