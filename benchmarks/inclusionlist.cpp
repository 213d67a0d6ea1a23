// A list of 20 names chooses among 100,000 objects.
#include <set>
#include <string>
#include <vector>

#include "kstnkr/lists/inclusionlist.h"
#include "ratio.h"
#include "zuvcore/textwalk.h"

namespace {

using namespace Zuv;

// Times InclusionList, built once from twenty patterns on separate lines, against trying the same
// patterns one by one with WildcardMatch on each name.
void TwentyNames(benchmark::State& state) {
    std::vector<std::wstring> patterns, names;
    std::wstring text;
    for (int i = 0; i < 20; ++i) {
        patterns.push_back(L"storey" + std::to_wstring(i) + L":wall:*");
        text += patterns.back() + L"\n";
    }
    // Storeys run from 0 to 39 but patterns stop at 19, so half the names fit one. The colon after
    // the number keeps storey1 from fitting storey10.
    for (int i = 0; i < 100000; ++i)
        names.push_back(L"storey" + std::to_wstring(i % 40) + L":wall:kind" + std::to_wstring(i % 1000));
    const auto list = InclusionList::create(text);
    const std::set<wchar_t> separators{L':'};
    CompareWithPlain(
        state,
        [&] {
            int included = 0;
            for (const std::wstring& name : names) included += list->test(name) == InclusionList::Included;
            benchmark::DoNotOptimize(included);
        },
        [&] {
            int included = 0;
            // A name of storey0 takes one try and one of storey19 twenty; a name that fits nothing
            // also takes all twenty.
            for (const std::wstring& name : names)
                for (const std::wstring& pattern : patterns)
                    if (WildcardMatch(name, pattern, separators)) {
                        ++included;
                        break;
                    }
            benchmark::DoNotOptimize(included);
        });
}
BENCHMARK(TwentyNames)->UseManualTime()->Unit(benchmark::kMillisecond)->MinTime(1);

}  // namespace
