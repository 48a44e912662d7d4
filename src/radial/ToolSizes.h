#pragma once

#include <context/tools/Tool.h>

// How thin and how thick a tool draws; a text tool has the sizes of letters.
struct ToolSizes {
    float least;
    float most;
};

inline ToolSizes sizesOf(const Tool& tool)
{
    return tool.type == ToolType::TextInsert ? ToolSizes{6, 72} : ToolSizes{0.1F, 20};
}
