#pragma once

#include <presentation/document/DocVM.h>
#include <viewer/DocumentViewer.h>
#include <viewer/selection/DocumentSelectionHandler.h>

#include <QTimer>

// Keeps the viewer and the view model of its document in sync, in both directions. Also handles keys and the focus.
//
// The properties of a new document are applied in a fixed order. Otherwise, the viewer would show it at the position of
// the previous one.
class DocumentCode : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(DocumentViewer* viewer READ viewer WRITE setViewer NOTIFY viewerChanged REQUIRED)
    Q_PROPERTY(DocVM* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)

public:
    DocumentCode();

    DocumentViewer* viewer() const { return _viewer; }
    void setViewer(DocumentViewer* viewer);
    DocVM* viewModel() const { return _viewModel.get(); }
    void setViewModel(DocVM* viewModel);

    // Handles keys that the viewer itself does not handle. Returns false if the key has no function.
    Q_INVOKABLE bool pressKey(int key, int modifiers);

    Q_SIGNAL void viewerChanged();
    Q_SIGNAL void viewModelChanged();

private:
    void connectViewer();
    void applyProperty(const QString& property);
    void applyTool();
    void watchFocus();
    void restoreFocus();

    QPointer<DocumentViewer> _viewer;
    std::shared_ptr<DocVM> _viewModel;
    Subscription _viewModelChanges;
    std::unique_ptr<DocumentSelectionHandler> _selector;
    Subscription _linkFollowed;
    QTimer _focusPause;
};
