#pragma once

#include <framework/ViewModelBase.h>
#include <views/controls/AdaptiveContentBase.h>

// Shows the view that belongs to the class of `viewModel`. When the region is added to a window, it activates the view
// model, and sets the view to its state "Activated" if there is one. When the region is removed from the window, it
// deactivates both. A view model that is replaced by another one stays active, because its owner deactivates it.
class ViewRegion : public AdaptiveContentBase {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ViewModelBase* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged)
    // Name of the view. Only set if the class of the view model has several views.
    Q_PROPERTY(QString view READ view WRITE setView NOTIFY viewChanged)
    // Creates the content for a view model that has no view. If `isFallbackDataBound`, the content gets the view model,
    // which is then activated.
    Q_PROPERTY(QQmlComponent* fallbackTemplate MEMBER _fallbackTemplate)
    Q_PROPERTY(bool isFallbackDataBound MEMBER _isFallbackDataBound)
    // Creates the content if there is no view model.
    Q_PROPERTY(QQmlComponent* emptyTemplate MEMBER _emptyTemplate)
    // When `viewModel` changes, keeps the content if the new view model has the same view. The new view model is then
    // not activated.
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
    QString requiredView() const;
    void update();
    // Updates the view until it shows the latest view model, even if that changes meanwhile.
    Task<> updateView();
    void showLatest();

    QPointer<ViewModelBase> _viewModel;
    QString _view;
    QPointer<QQmlComponent> _fallbackTemplate;
    QPointer<QQmlComponent> _emptyTemplate;
    bool _isFallbackDataBound = true;
    bool _isRecyclingEnabled = false;

    QString _shownView;
    // View model that the content shows, and that this region activates.
    QPointer<ViewModelBase> _bound;
    bool _isOutdated = false;
    bool _isUpdating = false;
};
