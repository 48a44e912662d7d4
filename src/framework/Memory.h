#pragma once

#include <malloc.h>
#include <mutex>

// At the very start: threads share two heaps instead of having one each. What they have freed lies less scattered, and
// much more of it can be given back. Decoded pictures lie outside, and are given back at once.
inline void shareHeaps()
{
    ::mallopt(M_ARENA_MAX, 2);
    ::mallopt(M_MMAP_THRESHOLD, 4 << 20);
    // As that is set, the allocator no longer finds out by itself how much to keep for the next moment. With the 128 KB
    // that it begins with, reading a dense page gives back and asks for the same memory again and again.
    ::mallopt(M_TRIM_THRESHOLD, 16 << 20);
}

// Gives memory that the program has freed back to the system. The allocator keeps most of it otherwise. Takes some
// milliseconds: not for the UI thread.
inline void returnFreeMemory()
{
    // One after the other: where a sanitizer brings an allocator of its own, the first call has to make this one ready.
    static std::mutex turn;
    const std::lock_guard lock(turn);
    ::malloc_trim(0);
}
