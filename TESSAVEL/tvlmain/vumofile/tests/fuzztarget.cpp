// Opens any bytes as a document. A fuzzer calls this; so does the test of damaged files. To run one, build
// this file and those of the folder above with clang and -fsanitize=fuzzer,address, and link the rest of the
// engine from build/release.
#include <sys/mman.h>
#include <unistd.h>

#include <string>

#include "testpicture.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const int file = memfd_create("picture", 0);
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) return 0;
    TessavelVumoFile format;
    TestDocument document;
    document.readFile("/proc/self/fd/" + std::to_string(file), format);
    return 0;
}
