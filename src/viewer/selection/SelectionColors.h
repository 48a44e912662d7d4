#pragma once

#include <geometry/ColorComponents.h>

// Colors of selections on a page, also while the user drags to select something.
constexpr ColorComponents selectionOutlineColor = 0xFF1F7F7C;
constexpr ColorComponents selectedTextColor = 0x4D3AA6A0;
