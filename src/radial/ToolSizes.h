#pragma once

#include <context/tools/Tool.h>

// Minimum and maximum line thickness of a tool, or font size of the text tool.
struct ToolSizes {
    float minimum;
    float maximum;
};

inline ToolSizes sizesOf(const Tool& tool)
{
    return tool.type == ToolType::TextInsert ? ToolSizes{6, 72} : ToolSizes{0.1F, 20};
}
