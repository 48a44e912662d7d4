#pragma once

#include <presentation/document/AnnotationMap.h>
#include <presentation/document/AnnotationPanels.h>
#include <presentation/document/SelectionDelegates.h>

// Changes colors and sizes of all selected annotations in a single undo step. There is a panel for each property that
// all of them have.
class EditAnnotsVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(EditSelectedAnnots, EditAnnotations)
    LIST(std::shared_ptr<AnnotationPanelBase>, editablePropertyVMs)

public:
    // The delegate must outlive this object.
    EditAnnotsVM(IAppContext& context, IEditAnnotsVMDelegate& delegate) : _context(context), _delegate(delegate) { }

    static bool areAllAnnotsEditable(const IEditAnnotsVMDelegate::Elements& elements);
    void notifyElementSelectionChanged();

    // Called when the panels are opened and closed.
    void logEditingStarted() { _hasPerformedEdit = false; }
    void logEditingFinished() const;

private:
    using Maps = std::vector<AnnotationMap>;
    using MakeArgs = std::function<AnnotationMap::Args(const AnnotationMap&)>;

    std::shared_ptr<ColorSwatchVM> createColorPanel(const Maps& maps);
    std::shared_ptr<SizeVM> createSizePanel(const Maps& maps, const QString& title, Range<double> range,
        double mixedSize, std::optional<double> (AnnotationMap::*size)() const);
    Task<> edit(Maps maps, MakeArgs makeArgs);
    Task<> onDispose() override;

    IAppContext& _context;
    IEditAnnotsVMDelegate& _delegate;
    std::vector<const char*> _currentlySelectedAnnotationTypes;
    std::vector<Subscription> _panelEvents;
    bool _hasPerformedEdit = false;
    int _edits = 0; // number of edits that are running
};
