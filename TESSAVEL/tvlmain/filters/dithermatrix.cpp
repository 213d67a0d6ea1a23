/*
 * Turns tones into levels of 0 or 255 with a square table of ranks that repeats across the
 * picture. One of two builders numbers the cells, and screen then compares each pixel's tone with
 * the rank at its place. Since screen changes neither the tone curve nor the table, the order in
 * which rows come makes no difference.
 */
#include "tvlmain/filters/dithermatrix.h"

#include <array>
#include <bit>

DitherMatrix::Table DitherMatrix::ordered(int size) {
    // A size of 5 becomes 8, and anything below 1 becomes 1.
    const int n = int(std::bit_ceil(unsigned(std::max(size, 1))));
    Table table{n, std::vector<int>(std::size_t(n) * n)};
    const auto at = [&](int row, int column) -> int& { return table.ranks[std::size_t(row) * n + column]; };
    // Each doubling puts the table so far in all four quarters.
    for (int e = 1; e < n; e *= 2)
        for (int i = 0; i < e; ++i)
            for (int j = 0; j < e; ++j) {
                // The four copies of a rank r get 4r to 4r + 3, so the ranks stay free of gaps and
                // repeats. From the single 0, the first doubling gives the rows 0 2 and 3 1.
                const int rank = 4 * at(i, j);
                at(i, j) = rank;
                at(i, j + e) = rank + 2;
                at(i + e, j) = rank + 3;
                at(i + e, j + e) = rank + 1;
            }
    return table;
}

DitherMatrix::Table DitherMatrix::clustered(int size) {
    const int n = size + size % 2, d = n / 2;
    constexpr int None = -1;
    Table table{n, std::vector<int>(std::size_t(n) * n, None)};
    int next = 0;
    // The lists below name some cells more than once. The first time counts, which keeps the ranks
    // unique: at size 2, the eight corners fill four cells, with the rows 0 3 and 1 2.
    const auto number = [&](int row, int column) {
        int& rank = table.ranks[std::size_t(row) * n + column];
        if (rank == None) rank = next++;
    };
    // Four dots grow outwards in turn: two of ink from the middles of their quarters, two of paper.
    for (int j = 0; j < d; ++j) {
        const int e = d - j - 1, f = n - j - 1;
        for (int k = 0; k < j && next < n * n; ++k) {
            const int g = d - k - 1, m = n - k - 1;
            const std::array<std::array<int, 2>, 16> ring = {{{e, g},
                                                              {f, k},
                                                              {j + d, d + k},
                                                              {j, m},
                                                              {g, d + j},
                                                              {m, f},
                                                              {d + k, e},
                                                              {k, j},
                                                              {e, d + k},
                                                              {f, m},
                                                              {j + d, g},
                                                              {j, k},
                                                              {d + k, d + j},
                                                              {k, f},
                                                              {g, e},
                                                              {m, j}}};
            for (const auto& [row, column] : ring) number(row, column);
        }
        const std::array<std::array<int, 2>, 8> corners = {
            {{e, e}, {f, j}, {j + d, d + j}, {j, f}, {e, d + j}, {f, f}, {j + d, e}, {j, j}}};
        for (const auto& [row, column] : corners) number(row, column);
    }
    return table;
}

void DitherMatrix::screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t*,
                          std::int16_t* levels) {
    const int n = table.size;
    const int* const row = &table.ranks[std::size_t(y % n) * n];
    // High ranks turn to 255 first. In a table of size 2, a tone of 0.25 gives the threshold 4 ·
    // 0.75 - 0.5 = 2.5, which rank 3 alone exceeds. Without the half, rank 0 would stay at 0 even
    // for a tone of 1.
    for (RgbaPixel p : colours)
        *levels++ = float(row[x++ % n]) > float(n * n) * (1 - tone(p)) - 0.5f ? 255 : 0;
}
