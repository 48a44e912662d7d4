#pragma once

// What a double tap on a document does, by the user's choice.
enum class DoubleTapAction { None = 0, Zoom = 1, Bookmark = 2, Menu = 3 };
