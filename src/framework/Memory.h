#pragma once

#include <malloc.h>

// At the very start: threads share two heaps instead of having one each. What they have freed lies less scattered, and
// much more of it can be given back. Decoded pictures lie outside, and are given back at once.
inline void shareHeaps()
{
    ::mallopt(M_ARENA_MAX, 2);
    ::mallopt(M_MMAP_THRESHOLD, 4 << 20);
}

// Gives memory that the program has freed back to the system. The allocator keeps most of it otherwise. Takes some
// milliseconds: not for the UI thread.
inline void returnFreeMemory()
{
    ::malloc_trim(0);
}
