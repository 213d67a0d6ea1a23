#pragma once

// Before a function whose loop runs over many pixels: it is built for newer processors, too, and each start
// of the program takes the one that runs best.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__)  // whose start comes after the choice
#define FOR_NEWER_PROCESSORS __attribute__((target_clones("avx512f", "avx2", "default")))
#else
#define FOR_NEWER_PROCESSORS
#endif
