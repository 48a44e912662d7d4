#pragma once

#include <viewer/tools/ToolTextBase.h>

// Selects text by dragging. Leaves taps to the selector, which follows links and selects words.
class TextSelectTool : public ToolTextBase {
public:
    using ToolTextBase::ToolTextBase;

    bool processTap(const DocumentInput&) override { return false; }
    bool processDoubleTap(const DocumentInput&) override { return false; }
};
