#pragma once

#include <chrono>
#include <ctime>

// A clock for what work costs: the time of all threads of this program. What others do on the machine doesn't
// count.
struct ProcessorTime {
    using duration = std::chrono::nanoseconds;
    using time_point = std::chrono::time_point<ProcessorTime, duration>;
    static time_point now() {
        timespec time;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return time_point(std::chrono::seconds(time.tv_sec) + duration(time.tv_nsec));
    }
};
