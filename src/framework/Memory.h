#pragma once

#include <malloc.h>
#include <mutex>

// Reduces the fragmentation of the heap, so that more freed memory can be returned to the system: all threads share two
// malloc arenas instead of having their own. Large blocks, such as decoded images, are mapped separately, and returned
// immediately. Call it at the very start of the program.
inline void limitMallocArenas()
{
    ::mallopt(M_ARENA_MAX, 2);
    ::mallopt(M_MMAP_THRESHOLD, 4 << 20);
    // Setting M_MMAP_THRESHOLD turns off the dynamic adjustment of the trim threshold. With its initial 128 KB, reading
    // a complex page would return and request the same memory repeatedly.
    ::mallopt(M_TRIM_THRESHOLD, 16 << 20);
}

// Returns freed memory to the system, because malloc keeps most of it otherwise. Takes some milliseconds, so do not
// call it on the UI thread.
inline void returnFreeMemory()
{
    // If a sanitizer replaces malloc, the first call initializes glibc's own allocator. The mutex prevents two threads
    // from doing that at once.
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    ::malloc_trim(0);
}
