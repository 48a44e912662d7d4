#pragma once

#include <document/PageCalibration.h>
#include <presentation/workspace/WorkspaceViewModel.h>
#include <viewer/DocumentViewer.h>

// Provides the scale for the rulers of the protractor: the calibration of the current page, or millimeters or inches if
// the page has none. Also provides the size of a page point (1/72 inch) on the screen.
class PageMeasure : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceViewModel* viewModel READ viewModel WRITE setViewModel NOTIFY viewModelChanged REQUIRED)
    Q_PROPERTY(DocumentViewer* viewer READ viewer WRITE setViewer NOTIFY viewerChanged REQUIRED)

public:
    WorkspaceViewModel* viewModel() const { return _viewModel; }
    void setViewModel(WorkspaceViewModel* viewModel);
    DocumentViewer* viewer() const { return _viewer; }
    void setViewer(DocumentViewer* viewer);

    PageCalibration pageCalibration() const;
    double viewspaceScaleFactor() const { return _viewer ? _viewer->layoutScale() : 1; }

    Q_SIGNAL void viewModelChanged();
    Q_SIGNAL void viewerChanged();
    Q_SIGNAL void changed();

private:
    void onPageChanged();
    static Task<> readPage(QPointer<PageMeasure> self, std::shared_ptr<IPdfPage> page);

    QPointer<WorkspaceViewModel> _viewModel;
    QPointer<DocumentViewer> _viewer;
    std::shared_ptr<IPdfPage> _page;
    std::shared_ptr<const IPdfMeasure> _measurement; // null if the page is not calibrated
    Subscription _viewportsChanged;
    Subscription _isMetricChanged;
};
