#pragma once

#include <presentation/document/AnnotationMap.h>
#include <presentation/document/AnnotationPanels.h>
#include <presentation/document/SelectionDelegates.h>

// Changes colours and sizes of the selected annotations, all of them in one step. There is a panel for each property
// that all of them have.
class EditAnnotsVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(EditSelectedAnnots, EditAnnotations)
    LIST(std::shared_ptr<AnnotationPanelBase>, editablePropertyVMs)

public:
    // The delegate outlives this.
    EditAnnotsVM(IAppContext& context, IEditAnnotsVMDelegate& delegate) : _context(context), _delegate(delegate) { }

    static bool areAllAnnotsEditable(const IEditAnnotsVMDelegate::Elements& elements);
    void notifyElementSelectionChanged();

    // Between them, the user sees the panels.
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
    int _edits = 0; // under way
};
