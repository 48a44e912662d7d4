#pragma once

#include <viewer/tools/ToolTextBase.h>

// Only selects text: a tap still follows a link, and a double tap selects a word.
class TextSelectTool : public ToolTextBase {
public:
    using ToolTextBase::ToolTextBase;

    bool processTap(const DocumentInput&) override { return false; }
    bool processDoubleTap(const DocumentInput&) override { return false; }
};
