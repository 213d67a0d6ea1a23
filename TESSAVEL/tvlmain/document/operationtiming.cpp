/*
 * Takes readings of the clock, processor time and resource usage when an object is made; report
 * shows how far they have moved since. The object must therefore be made right before the
 * operation, and report called right after it.
 */
#include "tvlmain/document/operationtiming.h"

#include <cstdlib>

#include "platform/clipboard.h"
#include "tvlmain/program.h"
#include "zuvcore/format.h"

namespace {

rusage usageNow() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage;
}

double secondsBetween(const timeval& a, const timeval& b) {
    // The microseconds may come out negative and still add up: from 1 s 900000 to 3 s 100000 is 2
    // - 0.8 = 1.2.
    return static_cast<double>(b.tv_sec - a.tv_sec) + static_cast<double>(b.tv_usec - a.tv_usec) * 1e-6;
}

}  // namespace

OperationTiming::OperationTiming()
    : started(std::time(nullptr)), processor(std::clock()), usage(usageNow()) {}

void OperationTiming::report(const wchar_t* operation) const {
    if (!std::getenv("TESSAVELTIMING")) return;
    const rusage now = usageNow();
    // Counted in whole seconds, unlike the processor time below, which adds up all threads and can
    // exceed it.
    const int elapsed = static_cast<int>(std::time(nullptr) - started);
    const double busy = static_cast<double>(std::clock() - processor) / CLOCKS_PER_SEC;
    const double user = secondsBetween(usage.ru_utime, now.ru_utime);
    const double system = secondsBetween(usage.ru_stime, now.ru_stime);
    Platform::putTextOnClipboard(
        Zuv::FormatWideString(L"\t%d\t%.2f\t%.2f\t%.2f", elapsed, busy, user, system));
    UserDialogue::current().alertText(
        Zuv::FormatWideString(L"%ls lasted %d seconds\nand used %.2f seconds of CPU", operation, elapsed,
                              busy),
        Zuv::FormatWideString(L"user time %.2f, system time %.2f\npage reclaims %d, page faults %d", user,
                              system, now.ru_minflt - usage.ru_minflt, now.ru_majflt - usage.ru_majflt),
        AlertKind::Note);
}
