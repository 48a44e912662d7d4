#pragma once

#include <presentation/document/AnnotationPanels.h>
#include <presentation/document/EditableAnnotation.h>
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
    using Editables = std::vector<EditableAnnotation>;
    using MakeArgs = std::function<EditableAnnotation::Args(const EditableAnnotation&)>;

    std::shared_ptr<ColorSwatchVM> createColorPanel(const Editables& editables);
    std::shared_ptr<SizeVM> createSizePanel(const Editables& editables, const QString& title, Range<double> range,
        double mixedSize, std::optional<double> (EditableAnnotation::*size)() const);
    Task<> edit(Editables editables, MakeArgs makeArgs);
    Task<> onDispose() override;

    IAppContext& _context;
    IEditAnnotsVMDelegate& _delegate;
    std::vector<const char*> _currentlySelectedAnnotationTypes;
    std::vector<Subscription> _panelEvents;
    bool _hasPerformedEdit = false;
    int _runningEdits = 0;
};
