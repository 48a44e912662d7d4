#pragma once

#include <geometry/ColorComponents.h>

// Of whatever is selected on a page, or about to be.
constexpr ColorComponents selectionOutlineColor = 0xFF1F7F7C;
constexpr ColorComponents selectedTextColor = 0x4D3AA6A0;
