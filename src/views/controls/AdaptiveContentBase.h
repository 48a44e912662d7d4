#pragma once

#include <QPointer>
#include <QQmlComponent>
#include <QQuickItem>

// Shows one item that it creates from QML: the content. The content fills this item, and determines its implicit size.
class AdaptiveContentBase : public QQuickItem {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QQuickItem* content READ content NOTIFY contentChanged)

public:
    AdaptiveContentBase();
    // Deletes the content before the objects that its bindings refer to.
    ~AdaptiveContentBase() override;

    // Starts to load the QML file of a view in the background, because the view will be shown soon.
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

    // Shows the view with this name. If there is no such view, shows the item that `fallback` creates, or nothing if it
    // is null. Returns true if the content gets the view model, which it then keeps alive. That is always the case for
    // views, and depends on `isFallbackDataBound` for fallbacks.
    bool showView(const QString& name, QObject* viewModel, QQmlComponent* fallback, bool isFallbackDataBound = true);
    // Shows the item that the template creates, or nothing.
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
