#include <algorithm>
#include <context/tools/ToolType.h>
#include <initializer_list>

using enum ToolType;

static bool isOneOf(ToolType type, std::initializer_list<ToolType> types)
{
    return std::ranges::find(types, type) != types.end();
}

bool isSingleAction(ToolType type)
{
    return isOneOf(type, {Undo, Redo, ImageInsertFromCamera, ImageInsertFromFile});
}

bool isUnique(ToolType type)
{
    return isOneOf(type,
        {Signature, Pan, Undo, Redo, ImageInsertFromCamera, ImageInsertFromFile, TextSelect, GroupSelect, NoteInsert,
            SoundInsert, Bookmark, TextReviewEraser, MeasureCalibration});
}

bool isTextReview(ToolType type)
{
    return isOneOf(type, {TextHighlight, TextReviewEraser, TextSquiggly, TextUnderline, TextStrikeout});
}
