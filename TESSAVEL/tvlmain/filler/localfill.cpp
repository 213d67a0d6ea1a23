/*
 * The region is found run by run with a stack of spans instead of recursion. A span is taken off,
 * the matte picks the admitted runs in it, and each new run goes to the processor, is marked as
 * filled and pushes the spans above and below it, plus its copies on other faces of a cube map.
 * The marks keep a run from being handed over twice, and a false from the processor ends
 * everything at once.
 */
#include "tvlmain/filler/localfill.h"

#include <algorithm>
#include <vector>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

// A part of a row to be searched. Those next to a run that was filled know it as their parent.
struct FillSpan {
    int first, end, y;
    int parentFirst, parentEnd;
    enum Kind { Seed, Down, Up, AcrossEdge } kind;

    static FillSpan pixel(PixelPoint p, Kind kind) { return {p.x, p.x + 1, p.y, p.x, p.x + 1, kind}; }
    // A pixel reached across an edge is a copy of one that the matte has admitted, so it is passed
    // as known instead of being searched for.
    unsigned kindForMatte() const {
        return kind == Seed         ? MattingTool::SeedSpan
               : kind == AcrossEdge ? MattingTool::KnownSpan
                                    : MattingTool::RangeToScan;
    }
};

class Fill {
public:
    Fill(VumoDocument& of, MattingTool& by, LocalFill::FillProcessor& to)
        : document(of),
          matte(by),
          processor(to),
          faceSize(of.isCubeMap() ? of.projection()->faceSize() : 0),
          filled(Zuv::MakeHandle<ByteAlphaBitmap>(of)) {}

    bool run(PixelPoint seed) {
        spans.push_back(FillSpan::pixel(seed, FillSpan::Seed));
        while (!spans.empty()) {
            const FillSpan span = spans.back();
            spans.pop_back();
            // Neighbours are pushed without a look at the picture's limits, so rows above or below
            // it are dropped here. A seed outside ends the same way, with nothing filled and true
            // as the result.
            if (document.tiles.contains(span.first, span.y) && !search(span)) return false;
        }
        return true;
    }

private:
    bool search(const FillSpan& span) {
        for (int from = span.first; (from = skipFilled(from, span.end, span.y)) < span.end;) {
            int first = from, end = span.end;
            if (!matte.nextSpan(first, end, span.y, span.kindForMatte(), document)) break;
            // The matte may move first to the left of the span, into a run found earlier. The mark
            // on its first pixel stands for the whole run.
            if (filled.read(first, span.y) == 0) {
                const bool goesOn = processor.process(first, end, span.y, document);
                markFilled(first, end, span.y);
                if (!goesOn) return false;
                pushNeighbours(first, end, span);
            }
            from = end + 1;  // the run ended there because the matte refuses that pixel
        }
        return true;
    }

    int skipFilled(int from, int end, int y) {
        while (from < end) {
            const auto row = filled.run(from, y);
            const int count = std::min(int(row.size()), end - from);
            const int skipped = int(std::find(row.begin(), row.begin() + count, 0) - row.begin());
            from += skipped;
            // An unfilled pixel was found in this piece, or there was nothing to read; without the
            // second check an empty piece would repeat for ever.
            if (skipped < count || count == 0) break;
        }
        return from;
    }

    void markFilled(int from, int end, int y) {
        while (from < end) {
            const auto row = filled.runForWrite(from, y);
            const int count = std::min(int(row.size()), end - from);
            std::fill_n(row.begin(), count, std::uint8_t(1));
            from += count;
        }
    }

    void pushNeighbours(int first, int end, const FillSpan& from) {
        const auto push = [&](int a, int b, FillSpan::Kind kind) {
            if (a < b) spans.push_back({a, b, from.y + (kind == FillSpan::Down ? 1 : -1), first, end, kind});
        };
        if (from.kind == FillSpan::Down || from.kind == FillSpan::Up) {
            // Back to the row that it came from, only what lies beside the run there.
            const FillSpan::Kind back = from.kind == FillSpan::Down ? FillSpan::Up : FillSpan::Down;
            push(first, end, from.kind);
            // The pixels right beside the parent run are left out, since the matte refused them
            // when that run ended. With a parent of [10, 20) and a run of [5, 30), this pushes [5,
            // 9) and the next line [21, 30).
            push(first, from.parentFirst - 1, back);
            push(from.parentEnd + 1, end, back);
        } else {
            push(first, end, FillSpan::Down);
            push(first, end, FillSpan::Up);
        }
        if (faceSize == 0) return;
        // In a face's top and bottom rows each pixel of the run lies on an edge. In the others
        // only its two ends can, provided that a run stays within one face.
        if (from.y == 0 || from.y == faceSize - 1) {
            for (int x = first; x < end; ++x) pushCopies({x, from.y});
        } else {
            pushCopies({first, from.y});
            pushCopies({end - 1, from.y});
        }
    }

    // Pixels on the edge of a cube map's face lie on the next face too.
    void pushCopies(PixelPoint pixel) {
        for (int face = 0; face < 6; ++face)
            if (PixelPoint copy; face != pixel.x / faceSize && CubePixelCopy(faceSize, pixel, face, copy))
                spans.push_back(FillSpan::pixel(copy, FillSpan::AcrossEdge));
    }

    VumoDocument& document;
    MattingTool& matte;
    LocalFill::FillProcessor& processor;
    const int faceSize;  // 0 unless it is a cube map
    TileBitmapAccess<std::uint8_t> filled;
    std::vector<FillSpan> spans;  // the last one is next
};

}  // namespace

bool LocalFill::fill(PixelPoint seed, VumoDocument& document, MattingTool& matte, FillProcessor& processor) {
    return Fill(document, matte, processor).run(seed);
}
