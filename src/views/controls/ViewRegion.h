#pragma once

#include <framework/ViewModelBase.h>
#include <views/controls/AdaptiveContentBase.h>

// A place in a screen that shows the view of whatever view model is bound to it. On screen, it activates the view
// model, and the view goes to its state "Activated" if it has one; when the region leaves the screen, both ways back. A
// view model that is replaced stays active: that is its owner's business.
class ViewRegion : public AdaptiveContentBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ViewModelBase* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged)
    // Only where a view model has several views; else its class tells.
    Q_PROPERTY(QString view READ view WRITE setView NOTIFY viewChanged)
    // For a view model that has no view; whether what it makes gets the view model, which is then activated.
    Q_PROPERTY(QQmlComponent* fallbackTemplate MEMBER _fallbackTemplate)
    Q_PROPERTY(bool isFallbackDataBound MEMBER _isFallbackDataBound)
    // Without a view model.
    Q_PROPERTY(QQmlComponent* emptyTemplate MEMBER _emptyTemplate)
    // Another view model of the same kind is shown by the same view; it is not activated.
    Q_PROPERTY(bool isRecyclingEnabled MEMBER _isRecyclingEnabled)

public:
    ~ViewRegion() override;

    ViewModelBase* viewModel() const { return _viewModel; }
    void setViewModel(ViewModelBase* viewModel);
    const QString& view() const { return _view; }
    void setView(const QString& view);

    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void viewChanged();

protected:
    void onActivate() override;
    void onDeactivate() override;
    void componentComplete() override;

private:
    QString wantedView() const;
    void update();
    // Goes on until the view is that of the latest view model, however often that has changed meanwhile.
    Task<> follow();
    void showLatest();

    QPointer<ViewModelBase> _viewModel;
    QString _view;
    QPointer<QQmlComponent> _fallbackTemplate;
    QPointer<QQmlComponent> _emptyTemplate;
    bool _isFallbackDataBound = true;
    bool _isRecyclingEnabled = false;

    QString _shownView;
    QPointer<ViewModelBase> _bound; // what the content shows and this region activates
    bool _isOutdated = false;
    bool _isFollowing = false;
};
