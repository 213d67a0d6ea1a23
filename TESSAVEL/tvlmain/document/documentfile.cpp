/*
 * Reads a document from its file and writes it back, and keeps the path, stamp, compression and
 * light origin in step with that file. Both saves go through saveSafely, which updates this state
 * only after the new file is complete; saveAs then adds the path. Reading lets the format fill the
 * document, completes it for editing and builds its projection. It reports failures to the user
 * itself, while the saves only return a status.
 */
#include <unistd.h>

#include <cerrno>
#include <cmath>

#include "platform/clock.h"
#include "platform/code.h"
#include "platform/errors.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/safefile.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/storedlight.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/writtenfile.h"
#include "tvlmain/import/rasterimport.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/program.h"
#include "tvlmain/vumofile/streamimage.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/clock.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"

namespace {

using namespace Platform::Literals;

constexpr std::uint32_t ProductName = 10000, ReadFailedMessage = 10071, HasNoDepth = 90019,
                        HowToPaintOnIt = 90020, Reading = 10074, Preparing = 10075, Finished = 10076,
                        Writing = 10079;

// Puts the new file in place of the old one only when all of it has been written.
int saveSafely(VumoDocument& document, const std::filesystem::path& target, StreamImage* format) {
    if (!format) return NoMemory;
    // The preferences fill empty texts in the document itself, so they stay there even when the
    // save fails.
    if (document.texts.artist.empty()) GetPrefDefaultArtist(document.texts.artist);
    if (document.texts.copyright.empty()) GetPrefDefaultCopyright(document.texts.copyright);

    Platform::SafeFile file(target);
    if (const Platform::Status error = file.status()) return MacErrorToStatus(error, BadName);
    int status = 0;
    {
        const ProgressLevel progress(Writing);
        document.stampSaveTexts();
        const std::wstring folder = Zuv::TextFromPath(std::filesystem::absolute(target).parent_path());
        status = format->Write(document, file, folder.ends_with(L'/') ? folder : folder + L'/', false);
    }
    HideProgressWindow();
    // Takes the status of the writing and may return an error of its own, so what follows
    // describes only a file that was written completely.
    if ((status = FinishWriting(file, status))) return status;
    Platform::setFileType(target, document.isCubeMap() ? "VUMP"_code : "VUMO"_code, "TSVL"_code);
    // Stamped after the file type is set, since hasFileChanged compares the file on disk with
    // this.
    document.fileStamp = Zuv::StampOf(target);
    document.fileCompression = document.compression;
    document.saveOrigin = ToPoint(document.cutoutDefaults.lightDirection);
    return 0;
}

// A photo and the like, which comes into the program on other ways.
bool isPlainPicture(const std::filesystem::path& file) {
    return !IsNamedAsVumo(file) && CanImport(file, ImportPurpose::NewDocument);
}

// Why the file couldn't be read. One that isn't there, or is closed to the user, isn't damaged.
int reasonFor(int status, const std::filesystem::path& file) {
    if (!Zuv::IsReachable(file, Zuv::WhileADiskStarts)) return NoSuchFile;
    // A readable file keeps the reader's status. Otherwise errno is that of access, and must be
    // used before another call changes it.
    if (access(file.c_str(), R_OK) == 0) return status;
    return MacErrorToStatus(Platform::statusFromErrno(errno), status);
}

}  // namespace

int VumoDocument::readFile(const std::filesystem::path& file, StreamImage& format) {
    int status = 0;
    // Taken before reading: if the file is written meanwhile, the older stamp lets hasFileChanged
    // notice.
    const Zuv::FileStamp stamp = Zuv::StampOf(file);
    {
        const ProgressLevel progress(Reading);
        status = format.Read(*this, file, false);
    }
    TakeStoredCutoutDefaults(*this);
    // Six square faces must fit side by side: 600 by 100 can hold them, 500 by 100 can't. Tested
    // before the path and stamp are taken, so a misfit gets neither.
    if (status == 0 && camera.kind == CameraKind::CubeMap && !FitsCubeMap(width(), height()))
        status = Malformed;
    // A partly read document keeps its path and stamp, but skips the preparation and gets the
    // makeshift projection below.
    if (status == 0 || status == PartlyRead) {
        filePath = Zuv::TextFromPath(std::filesystem::absolute(file));
        fileStamp = stamp;
    }
    if (status == 0) {
        ShowStatusMessage(Preparing);
        currentLayer = -1;  // the next line chooses it
        status = prepareForEditing();
    }
    if (status == 0) {
        fileCompression = compression;
        // The projection comes first, as the picture plane and depth tolerance are computed from
        // it.
        setProjectionParams(camera);
        computePicturePlane();
    } else {
        // Something to look through, so that the document can be shown or closed.
        cameraProjection = Zuv::MakeHandle<ViewProj>(
            DefaultProjectionParams(NewDocumentParams::Plan, 100, 100, 0, 100), 100, 100);
    }
    if (status == 0 || status == PartlyRead) ShowStatusMessage(Finished);
    if (status != 0) HideProgressWindow();
    // A plain picture without depth gets a note on how to use it. Other failures, a partial read
    // among them, get a caution, and cancelling stays silent.
    if (status == Malformed && isPlainPicture(file)) {
        const std::wstring message =
            Zuv::FormatWideString(Zuv::MessageText(HasNoDepth), Platform::displayName(file));
        UserDialogue::current().alertText(message, Zuv::MessageText(HowToPaintOnIt), AlertKind::Note);
    } else if (status != 0 && status != Cancelled) {
        const std::wstring message =
            Zuv::FormatWideString(Zuv::MessageText(ReadFailedMessage), Zuv::TextFromPath(file),
                                  Zuv::ErrorText(reasonFor(status, file)));
        UserDialogue::current().alertText(message, {}, AlertKind::Caution);
    }
    return status;
}

int VumoDocument::save(const std::filesystem::path& file, StreamImage* format) {
    return saveSafely(*this, file, format);
}

int VumoDocument::saveAs(const std::filesystem::path& file, StreamImage* format) {
    const int status = saveSafely(*this, file, format);
    if (status == 0) filePath = Zuv::TextFromPath(std::filesystem::absolute(file));
    return status;
}

bool VumoDocument::hasFileChanged() const {
    return Zuv::IsOutdated(fileStamp, Zuv::PathFromText(filePath), Zuv::WhileADiskStarts);
}

void VumoDocument::stampSaveTexts() {
    texts.software = Zuv::MessageText(ProductName);
    texts.hostComputer = Platform::systemName();
    const Platform::GregorianDate now = Platform::localDate(Zuv::AbsoluteTimeNow());
    // The seconds are floored first, as the format alone would round 59.7 up to 60.
    texts.dateTime = Zuv::FormatWideString(L"%d:%02d:%02d %02d:%02d:%2.0f", now.year, now.month, now.day,
                                           now.hour, now.minute, std::floor(now.second));
}
