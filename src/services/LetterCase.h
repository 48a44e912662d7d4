#pragma once

enum class LetterCase { None = 0, Lower = 1, Upper = 2 };
