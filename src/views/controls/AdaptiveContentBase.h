#pragma once

#include <QPointer>
#include <QQmlComponent>
#include <QQuickItem>

// An item that shows one piece of content, made from markup and as large as itself. Without a size of its own it is as
// large as the content wants to be (its implicit size).
class AdaptiveContentBase : public QQuickItem {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QQuickItem* content READ content NOTIFY contentChanged)

public:
    AdaptiveContentBase();
    // The content goes first: it is bound to what others hold.
    ~AdaptiveContentBase() override;

    // Begins to read the markup of a view that is soon shown, on the engine's own thread.
    static std::unique_ptr<QQmlComponent> load(QQmlEngine& engine, const QString& view);

    QQuickItem* content() const { return _content; }

    Q_SIGNAL void contentChanged();

protected:
    // Part of a window, and complete.
    bool isLoaded() const { return _isLoaded; }
    virtual void onActivate() { }
    virtual void onDeactivate() { }

    // The name of the view that belongs to a view model's class, as VIEW_MODEL tells it.
    static QString viewNameOf(const QObject* viewModel);

    // Shows the view of that name; while there is none, what the fallback makes, or nothing. The content gets the view
    // model, and keeps it alive. False when it was not meant to.
    bool showView(const QString& name, QObject* viewModel, QQmlComponent* fallback, bool isFallbackDataBound = true);
    // Shows what the template makes, or nothing.
    void apply(QQmlComponent* contentTemplate, QObject* viewModel);
    // The content stays and shows another view model.
    void setContentViewModel(QObject* viewModel);

    void componentComplete() override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;
    void geometryChange(const QRectF& now, const QRectF& before) override;

private:
    void setContent(QQuickItem* content);
    void setIsLoaded(bool isLoaded);
    void takeImplicitSize();

    QPointer<QQuickItem> _content;
    bool _isLoaded = false;
};
