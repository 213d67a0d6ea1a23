/*
 * Runs the reader and the writer of the .vmx and .vmp format and turns the exceptions that end
 * them into the status codes that StreamImage promises.
 */
#include "tvlmain/vumofile/tessavelvumofile.h"

#include <new>

#include "tvlmain/vumofile/vumofilereader.h"
#include "tvlmain/vumofile/vumofilewriter.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/widestring.h"

namespace {

template <class Work>
int StatusOf(Work work) {
    try {
        work();
        return 0;
    } catch (const PStatusSet& failure) {
        return failure.status;
    } catch (const std::bad_alloc&) {
        // This has to be caught before std::exception, which is its base.
        return NoMemory;
    } catch (const std::exception&) {
        return Malformed;
    }
}

}  // namespace

int TessavelVumoFile::Read(VumoDocument& document, const std::filesystem::path& file, bool headerOnly) {
    return StatusOf([&] { VumoFileReader(document, file, headerOnly).readDocument(); });
}

int TessavelVumoFile::Write(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder,
                            bool flatten) {
    return StatusOf([&] {
        // A length of exactly longestClassic still gives a classic file; one byte more gives
        // BigTIFF.
        const bool big = LongestFile(document, flatten) > longestClassic;
        VumoFileWriter(document, file, folder, flatten, big).writeDocument();
    });
}

bool IsNamedAsVumo(const std::filesystem::path& file) {
    // Lowered first, so that .VMX counts too.
    const std::wstring extension = Zuv::AsciiToLower(Zuv::TextFromPath(file.extension()));
    return extension == L".vmx" || extension == L".vmp";
}
