#pragma once

#include <document/IPdfViewport.h>
#include <presentation/document/EditAnnotsVM.h>
#include <presentation/Presentation.h>
#include <presentation/RunCommand.h>

class TextEntryViewModel;

// The menu of the selection, which is either text, or annotations and measuring regions (viewports). It offers the
// commands that work for all selected elements.
class SelectionMenuVM : public ViewModelBase {
    Q_OBJECT
    VIEW_MODEL(SelectedAnnots, SelectionMenu)
    DEPENDENT_PROPERTY(EditAnnotsVM, editAnnotationsVM, setEditAnnotationsVM)
    Q_PROPERTY(bool isEditing READ isEditing WRITE setIsEditing NOTIFY isEditingChanged) // the edit panels are open
    PROPERTY(bool, textIsSelected, setTextIsSelected)
    PROPERTY(int, selectedElementCount, setSelectedElementCount)
    PROPERTY(bool, selectionHasNote, setSelectionHasNote)
    PROPERTY(bool, showEditOption, setShowEditOption)
    PROPERTY(bool, showEditTextOption, setShowEditTextOption)
    PROPERTY(bool, showCommentOption, setShowCommentOption)
    PROPERTY(bool, showDuplicateOption, setShowDuplicateOption)
    PROPERTY(bool, showFlattenOption, setShowFlattenOption)
    PROPERTY(bool, showCopyOption, setShowCopyOption)
    PROPERTY(bool, showHighlightOption, setShowHighlightOption)
    PROPERTY(bool, showUnderlineOption, setShowUnderlineOption)
    PROPERTY(bool, showStrikeoutOption, setShowStrikeoutOption)
    PROPERTY(bool, showSquiggleOption, setShowSquiggleOption)
    COMMAND(commandUnselectAll, [this] { unselectAll(); }, false)
    COMMAND(commandCopySelected, [this] { copy(); }, false)
    COMMAND(
        commandDeleteSelected,
        [this] { run(commandDeleteSelected, "Unable to delete the selection", &SelectionMenuVM::deleteSelected); },
        false)
    COMMAND(
        commandDuplicateSelected,
        [this] { run(commandDuplicateSelected, "Unable to duplicate the selection", &SelectionMenuVM::duplicate); },
        false)
    COMMAND(
        commandFlattenSelected,
        [this] { run(commandFlattenSelected, "Unable to flatten the selection", &SelectionMenuVM::flatten); }, false)
    COMMAND(
        commandCommentSelected,
        [this] { run(commandCommentSelected, "Unable to change the note", &SelectionMenuVM::comment); }, false)
    COMMAND(
        commandEditTextOfSelected,
        [this] { run(commandEditTextOfSelected, "Unable to change the text", &SelectionMenuVM::editText); }, false)
    COMMAND(
        commandHighlightSelectedText,
        [this] { run(commandHighlightSelectedText, markupFailure, &SelectionMenuVM::highlight); }, false)
    COMMAND(
        commandUnderlineSelectedText,
        [this] { run(commandUnderlineSelectedText, markupFailure, &SelectionMenuVM::underline); }, false)
    COMMAND(
        commandStrikeoutSelectedText,
        [this] { run(commandStrikeoutSelectedText, markupFailure, &SelectionMenuVM::strikeout); }, false)
    COMMAND(
        commandSquiggleSelectedText,
        [this] { run(commandSquiggleSelectedText, markupFailure, &SelectionMenuVM::squiggle); }, false)

public:
    // The delegate must outlive this object.
    SelectionMenuVM(Presentation& presentation, ISelectionMenuVMDelegate& delegate,
        std::shared_ptr<EditAnnotsVM> editAnnotationsVM);

    static bool canCopy(const IPdfElement& element); // whether copy and paste support the element
    void notifyElementSelectionChanged();
    void notifyTextSelectionChanged();

    bool isEditing() const { return _isEditing; }
    void setIsEditing(bool isEditing);

    Q_SIGNAL void isEditingChanged();

private:
    static constexpr const char* markupFailure = "Unable to mark the text";

    void disableAllOptions();
    void refresh();
    void run(ICommand& command, const char* failure, Task<> (SelectionMenuVM::*work)());
    Task<> runAndRefresh(ICommand& command, QString failure, Task<> (SelectionMenuVM::*work)());

    void unselectAll();
    void copy();
    Task<> deleteSelected();
    Task<> duplicate();
    Task<> flatten();
    Task<> comment();
    Task<> editText();
    Task<> editViewport(std::shared_ptr<IPdfViewport> viewport);
    Task<> highlight();
    Task<> underline();
    Task<> strikeout();
    Task<> squiggle();
    template <class Record> Task<> addTextMarkup(ColorComponents color);
    Task<> editWithDialog(std::shared_ptr<TextEntryViewModel> dialog, std::shared_ptr<IPdfMarkup> annotation);

    Presentation& _presentation;
    ISelectionMenuVMDelegate& _delegate;
    bool _isEditing = false;
};
