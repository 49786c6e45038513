#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

// Kilobytes that live on the heap.
inline double allocated() {
    struct mallinfo2 const heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd) / 1024;
}

// Kilobytes that the process has in memory: now ("VmRSS:"), or at the most since the last forgetPeak() ("VmHWM:").
inline double memory(char const* kind) {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (double kilobytes = 0; word == kind && status >> kilobytes) return kilobytes;
    return 0;
}
inline void forgetPeak() {
    malloc_trim(0); // what lies unused on the heap would hide what is taken anew
    std::ofstream("/proc/self/clear_refs") << 5;
}
