/*
 * Has the TIFF library see one directory as a whole file, by patching the header to point at it
 * and its link to a next one to zero.
 */
#include "tvlmain/vumofile/opendirectory.h"

#include "zuvvumo/vumoformat.h"

OpenDirectory::OpenDirectory(const PatchedFile& file, const TiffInput& input, const TiffDirectory& directory)
    : file_(file), tiff_(nullptr, TIFFClose) {
    TiffDirectory only = directory;
    only.next = 0;
    // The first directory's offset stands at byte 4 of a classic TIFF and at byte 8 of a BigTIFF.
    file_.patches = {{input.isBig() ? 8u : 4u, input.offsetBytes(directory.position)},
                     {directory.position, input.bytesOf(only)}};
    file_.seek(0);
    tiff_ = Platform::openTiff(file_, "r");
    if (!tiff_) throw PStatusSet(Malformed);
}
