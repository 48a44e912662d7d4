#pragma once

#include <malloc.h>

// Gives memory that the program has freed back to the system. The allocator keeps most of it: each thread that draws has
// a heap of its own. Takes some milliseconds: not for the UI thread.
inline void returnFreeMemory()
{
    ::malloc_trim(0);
}
