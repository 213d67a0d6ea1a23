/*
 * Turns a path or address into one of three results: a flat picture in raster_, a layered document
 * in document_ or a 3D model in model_. load() clears what an earlier call left, finds the file,
 * lets read() choose a reader by extension and purpose, and then finishes flat pictures. The
 * readers share their findings through members such as isCutShort_ and userKnows_, which load()
 * weighs afterwards. Exceptions from reading become statuses there, and a failure drops every
 * result before report() tells the user. CanImport() answers beforehand which files are worth
 * offering.
 */
#include "tvlmain/import/rasterimport.h"

#include <algorithm>
#include <initializer_list>
#include <new>
#include <optional>
#include <utility>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "toolkit/colourmanagement.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutoutloading.h"
#include "tvlmain/cutout/tessavelreporter.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/import/importdocument.h"
#include "tvlmain/import/psdreader.h"
#include "tvlmain/import/webfiles.h"
#include "tvlmain/multifill/runflags.h"
#include "tvlmain/program.h"
#include "tvlmain/rastexpo/panoramamovie.h"
#include "tvlmain/styles/pictureupdate.h"
#include "tvlmain/texture/cubetexture.h"
#include "tvlmain/vumofile/tessavelvumofile.h"
#include "zuvcore/errors.h"
#include "zuvcore/messages.h"
#include "zuvcore/parallel.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"
#include "zuvcore/rounding.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/modelfiles.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/documentstatus.h"
#include "zuvvumo/filestatus.h"
#include "zuvvumo/tilebitmapaccess.h"

namespace {

constexpr std::uint32_t ReadFailedMessage = 10071, CutShortMessage = 10072, FirstPageMessage = 90152,
                        LoadingMessage = 11131;

// Keeps the dot and lowers ASCII letters, so "A.PSD" gives ".psd" and can be compared directly. A
// name without an extension gives an empty text.
std::wstring extensionOf(const std::filesystem::path& file) {
    return Zuv::AsciiToLower(Zuv::TextFromPath(file.extension()));
}

bool isOneOf(ImportPurpose purpose, std::initializer_list<ImportPurpose> others) {
    return std::find(others.begin(), others.end(), purpose) != others.end();
}

bool takesLayers(ImportPurpose purpose) {
    return isOneOf(purpose, {ImportPurpose::IntoPicture, ImportPurpose::IntoPanorama});
}

bool takesPanoramas(ImportPurpose purpose) {
    return isOneOf(purpose, {ImportPurpose::IntoPanorama, ImportPurpose::CubeTexture,
                             ImportPurpose::CubeGrain, ImportPurpose::NewDocument});
}

// CanImport() and read() both ask this, so what is offered as a document is also read as one. A
// .vmp file counts only for a panorama.
bool givesDocument(const std::wstring& extension, ImportPurpose purpose) {
    return takesLayers(purpose) &&
           (extension == L".vmx" || (extension == L".vmp" && purpose == ImportPurpose::IntoPanorama));
}

// A text that is no path is the address of a file on this computer, or one on the web: there is none then.
std::optional<std::filesystem::path> fileHere(const std::wstring& pathOrUrl) {
    constexpr std::wstring_view here = L"file://";
    if (Zuv::AsciiToLower(pathOrUrl.substr(0, here.size())) == here)
        return Zuv::PathFromText(
            pathOrUrl.substr(std::min(pathOrUrl.find(L'/', here.size()), pathOrUrl.size())));
    if (pathOrUrl.find(L"://") != pathOrUrl.npos) return {};
    return Zuv::PathFromText(pathOrUrl);
}

// Millimetres in one unit of the model; 0 when the file doesn't say.
double unitLength(const Zuv::ModelUnits& units) {
    return units.unit == Zuv::NoLengthUnit ? 0 : units.factor * Zuv::MillimetresPerUnit(units.unit);
}

void tidyAlpha(std::vector<std::uint8_t>& alpha, float threshold) {
    // A picture that is opaque or clear all over has no alpha to speak of.
    const auto [least, most] = std::minmax_element(alpha.begin(), alpha.end());
    // The test for an empty alpha has to come first, because the two iterators then point at the
    // end and mustn't be read. Clearing makes the picture opaque, even one whose alpha was 0
    // everywhere.
    if (alpha.empty() || *most == 0 || *least == 255) alpha.clear();
    // Only values below the threshold change, and the others keep their partial alpha. With 0.5,
    // 127 (0.498) becomes 0 and 128 (0.502) stays; a threshold of 0 changes nothing.
    for (std::uint8_t& each : alpha)
        if (threshold > float(each) / 255) each = 0;
}

// A strip of six faces for a panorama whose faces are as large as this.
void resizePanorama(RasterArray& strip, int size) {
    // The pixels move into the cube map together with the old width and height, so this must
    // happen before the strip gets its new size. From here on the image has to be asked about
    // alpha, as the strip's own vectors have been given away.
    const auto image = Zuv::MakeHandle<CubeMipMap>(std::move(strip.colour), std::move(strip.alpha), false,
                                                   strip.width, strip.height);
    strip.width = 6 * size;
    strip.height = size;
    // Multiplied as size_t, since 6 * 20000 * 20000 is already more than an int holds.
    const std::size_t count = std::size_t(strip.width) * std::size_t(size);
    strip.colour.assign(count, {});
    strip.alpha.assign(image->hasAlpha() ? count : 0, 0);
    // Both vectors have their full size by now, and each row writes only its own elements, so the
    // cores need no lock.
    SharePixelsAmongCores(std::int64_t(count), size, [&](int y) {
        float alpha = 1;
        for (int x = 0; x < strip.width; ++x) {
            const std::size_t i = std::size_t(y) * strip.width + x;
            const Zuv::Vector<3> to = CubePixelToDirection(size, PixelPoint{x, y});
            // The direction's y and z are exchanged for the cube map. The alpha comes back as a
            // fraction and is scaled to a byte below.
            image->sample(strip.colour[i], alpha, to.x, to.z, to.y, 2.0 / size);
            if (image->hasAlpha()) strip.alpha[i] = Zuv::RoundToByte(double(alpha) * 255);
        }
    });
}

}  // namespace

// The kinds accepted here have to match the branches of read(): a new kind needs a place in both.
// A link takes any file, as read() doesn't open it.
bool CanImport(const std::filesystem::path& file, ImportPurpose purpose) {
    if (purpose == ImportPurpose::Link) return true;
    const std::wstring extension = extensionOf(file);
    return givesDocument(extension, purpose) || extension == L".psd" ||
           (takesPanoramas(purpose) && extension == L".mov") ||
           (purpose == ImportPurpose::Cutout && Zuv::IsModelFile(file)) || Platform::isImageFile(file);
}

bool CanImportDrag(std::span<const std::filesystem::path> files, bool severalAllowed, ImportPurpose purpose) {
    // An empty list is refused explicitly, because all_of() is true for one.
    return !files.empty() && (severalAllowed || files.size() == 1) &&
           std::all_of(files.begin(), files.end(),
                       [&](const auto& file) { return CanImport(file, purpose); });
}

RasterImport::RasterImport(ImportPurpose purpose, bool reportFailures)
    : purpose_(purpose), reportFailures_(reportFailures) {}
RasterImport::~RasterImport() = default;

// True only with status Loaded; path_ and the stamp in info_ are set only then. The requested
// size, the alpha threshold and needsWholeFile_ aren't reset here and carry over from one load to
// the next.
bool RasterImport::load(const std::wstring& pathOrUrl) {
    const ProgressLevel progress(LoadingMessage, pathOrUrl);
    failure_.clear();
    userKnows_ = false;
    raster_ = nullptr;
    document_.reset();
    model_ = nullptr;
    info_ = {};
    isCutShort_ = hasMorePages_ = false;

    std::filesystem::path file;
    std::error_code error;
    Zuv::FileStamp stamp;
    // The checks run outside the try block, so the test for a directory uses the form that fills
    // an error code instead of throwing.
    if (!find(pathOrUrl, file))
        status_ = Unreadable;
    else if (!Zuv::IsThere(file))
        status_ = NotThere;
    else if (std::filesystem::is_directory(file, error))
        status_ = Unreadable;
    else
        try {
            // Taken before reading: if the file changes meanwhile, the stamp is the older one, and
            // a later comparison can still notice the change.
            stamp = Zuv::StampOf(file);
            status_ = read(file);
            // Documents, models and links leave raster_ null and skip these steps.
            if (status_ == Loaded && raster_) {
                raster_->fileStamp = stamp;
                tidyAlpha(raster_->alpha, alphaThreshold_);
                // Six times as wide as high is taken to be a strip of cube faces. With a requested
                // height of 1024, a strip of 3072 x 512 becomes 6144 x 1024. Alpha is tidied
                // first, so that an opaque one isn't resampled for nothing.
                if (purpose_ == ImportPurpose::IntoPanorama && requestedHeight_ > 1 &&
                    raster_->height != requestedHeight_ && raster_->width == 6 * raster_->height)
                    resizePanorama(*raster_, requestedHeight_);
            }
        } catch (const Zuv::Reporter::Abandoned&) {
            status_ = Cancelled;
        } catch (const Zuv::ZuvError& damaged) {
            status_ = Unreadable;
            failure_ = damaged.wideWhat();
        } catch (const std::bad_alloc&) {
            // Has to stand before the handler for std::exception, its base class, which would
            // otherwise report an unreadable file.
            status_ = NoMemory;
        } catch (const std::exception&) {
            status_ = Unreadable;
        }
    // Turns a partly read picture into a failure, so that a reload by loadIfNewer() doesn't
    // replace a whole picture with part of one.
    if (status_ == Loaded && isCutShort_ && needsWholeFile_) status_ = ReadFailed;
    if (status_ == Loaded) {
        // The dialog for new pictures only looks at it: it is loaded again for the document.
        const bool tells = reportFailures_ && !UserDialogue::current().isQuiet();
        if (tells && isCutShort_ && purpose_ != ImportPurpose::NewDocument)
            UserDialogue::current().alertMessage(CutShortMessage, AlertKind::Caution);
        if (tells && hasMorePages_ && takesLayers(purpose_))
            UserDialogue::current().alertMessage(FirstPageMessage, AlertKind::Note);
        path_ = pathOrUrl;
        info_.fileStamp = stamp;
        return true;
    }
    // A reader may have stopped halfway, and its partial result must not reach a caller.
    raster_ = nullptr;
    document_.reset();
    model_ = nullptr;
    if (reportFailures_ && !userKnows_ && status_ != Cancelled && !UserDialogue::current().isQuiet())
        report(file);
    return false;
}

// False can mean a web address, a file that hasn't changed or a failed load. In the first two
// cases the earlier result stays; a failed load has already dropped it.
bool RasterImport::loadIfNewer(const std::wstring& pathOrUrl, const Zuv::FileStamp& then) {
    const auto file = fileHere(pathOrUrl);
    if (!file || !Zuv::IsOutdated(then, *file, Zuv::WhileAMenuOpens)) return false;
    reportFailures_ = false;
    needsWholeFile_ = true;
    return load(pathOrUrl);
}

// False means that fetching failed and the user has been told. For a file on this computer the
// result relies on load() having cleared userKnows_.
bool RasterImport::find(const std::wstring& pathOrUrl, std::filesystem::path& file) {
    if (const auto here = fileHere(pathOrUrl))
        file = *here;
    else
        userKnows_ = !WebFiles::current().fetch(pathOrUrl, file);
    return !userKnows_;
}

// Where more files are to follow, the user can also end it all.
void RasterImport::report(const std::filesystem::path& file) const {
    // The text of a caught ZuvError is more exact than that of the bare status and takes its
    // place.
    const std::wstring reason = failure_.empty() ? Zuv::ErrorText(status_) : failure_;
    const std::wstring message =
        Zuv::FormatWideString(Zuv::MessageText(ReadFailedMessage), Platform::displayName(file), reason);
    constexpr std::uint32_t leftOutForNow = 90072, leftOut = 90083, itsFolder = 90151;
    std::wstring explanation;
    if (status_ == NotThere && file.has_parent_path())
        explanation =
            Zuv::FormatWideString(Zuv::MessageText(itsFolder), Zuv::TextFromPath(file.parent_path()));
    if (IsLoadingCutoutStyle())
        explanation += (explanation.empty() ? L"" : L" ") +
                       Zuv::MessageText(IsImportingCutouts() ? leftOut : leftOutForNow);
    const auto goesOn = [&] {
        return UserDialogue::current().alertText(message, explanation, AlertKind::CautionWithCancel);
    };
    // In a series of thumbnails or cutouts, declining to go on stops the whole series. Thumbnails
    // are asked about first, so if both are under way only their update is stopped.
    if (IsRenderingStyleThumbnail()) {
        if (!goesOn()) StopThumbnailUpdate();
    } else if (IsLoadingCutoutStyle()) {
        if (!goesOn()) StopCutoutLoading();
    } else {
        AlertInMultiFill(message, explanation);
    }
}

int RasterImport::read(const std::filesystem::path& file) {
    if (purpose_ == ImportPurpose::Link) return Loaded;
    const std::wstring extension = extensionOf(file);
    if (givesDocument(extension, purpose_)) return readDepthImage(file);
    // Failure here isn't final: the file goes on to the branches below and may still be read as an
    // ordinary image.
    if (IsNamedAsVumo(file) && readShownPicture(file)) return Loaded;
    if (extension == L".psd") return readLayeredFile(file);
    if (purpose_ == ImportPurpose::Cutout && Zuv::IsNamedAsModel(file)) return readModel(file);
    if (extension == L".mov" && takesPanoramas(purpose_)) return readPanorama(file);
    if (purpose_ == ImportPurpose::Cutout && !Platform::isImageFile(file)) return UnknownKind;
    return readImage(file);
}

int RasterImport::readDepthImage(const std::filesystem::path& file) {
    document_ = std::make_unique<VumoImportDocument>();
    userKnows_ = true;  // reading a document says itself what is wrong
    const int status = DoDocumentOperation(document_->paintingState, DocumentOperation::Read, file);
    if (status != 0) return status;
    // The second half is what remains after the first, so odd differences add up exactly: 201
    // gives 100 and 101. For a document larger than requested they are negative: -3 gives -1 and
    // -2. A requested size of 0 means that the document keeps its own.
    const int wider = requestedWidth_ - document_->width(), higher = requestedHeight_ - document_->height();
    if (requestedWidth_ == 0 || requestedHeight_ == 0 || document_->isCubeMap() ||
        (wider == 0 && higher == 0))
        return Loaded;
    return document_->extendCanvas(wider / 2, wider - wider / 2, higher / 2, higher - higher / 2);
}

// Its layers as they are seen together: as an image, the file would only give the render below them.
bool RasterImport::readShownPicture(const std::filesystem::path& file) {
    VumoImportDocument document;
    // The document is prepared only once it has been read. raster_ is still untouched here, so
    // returning false leaves nothing behind for the next reader.
    if (TessavelVumoFile().Read(document, file, false) != 0 || document.prepareForEditing() != 0)
        return false;
    document.flattenAll();
    raster_ = Zuv::MakeHandle<RasterArray>();
    raster_->width = document.width();
    raster_->height = document.height();
    raster_->xResolution = document.xResolution;
    raster_->yResolution = document.yResolution;
    const std::size_t count = std::size_t(document.width()) * std::size_t(document.height());
    raster_->colour.reserve(count);
    raster_->alpha.reserve(count);
    TileBitmapAccess<RgbaPixel> pixels(document.compositeColour);
    // Pixels come in runs, and x advances with each one, so the next run starts where the last
    // ended. This relies on runs that aren't empty and stop at the end of the row.
    for (int y = 0; y < document.height(); ++y)
        for (int x = 0; x < document.width();)
            for (const RgbaPixel& pixel : pixels.run(x, y)) {
                raster_->colour.push_back({pixel.red, pixel.green, pixel.blue});
                raster_->alpha.push_back(pixel.alpha);
                ++x;
            }
    return true;
}

int RasterImport::readLayeredFile(const std::filesystem::path& file) {
    if (!takesLayers(purpose_)) {
        raster_ = Zuv::MakeHandle<RasterArray>();
        return ReadPsdPicture(file, *raster_);
    }
    document_ = std::make_unique<VumoImportDocument>();
    document_->filePath = Zuv::TextFromPath(file);
    // Set before reading, because ReadPsdFile() gives the file's size to a document that has none.
    if (requestedWidth_ > 0 && requestedHeight_ > 0)
        document_->resizeTileFlags(requestedWidth_, requestedHeight_);
    const int status = ReadPsdFile(file, *document_);
    // A cancelled read must not start over with the flat picture.
    if (status == Loaded || status == Cancelled) return status;
    // The picture that such files hold beside their layers may be sound.
    document_.reset();
    raster_ = Zuv::MakeHandle<RasterArray>();
    // If this fails too, the status from reading the layers is the one reported. If it succeeds,
    // the caller gets raster_ and no document_, even though the purpose takes layers.
    return ReadPsdPicture(file, *raster_) == Loaded ? Loaded : status;
}

int RasterImport::readImage(const std::filesystem::path& file) {
    Platform::ImageFile picture;
    // The function passed along is asked during reading and answers false once the user has
    // cancelled.
    if (const Platform::Status error =
            Platform::readImageFile(file, picture, [] { return !UserCancelled(); }))
        return MacErrorToStatus(error, Unreadable);
    isCutShort_ = picture.isCutShort;
    hasMorePages_ = picture.hasMorePages;

    raster_ = Zuv::MakeHandle<RasterArray>();
    raster_->width = picture.image.width();
    raster_->height = picture.image.height();
    raster_->xResolution = float(picture.pixelsPerMetreX);
    raster_->yResolution = float(picture.pixelsPerMetreY);
    raster_->greyScale = picture.grey;
    const ColourManagement& colours = ColourManagement::instance();
    // Converted before the bytes are taken, so colour values are in the working colour space
    // whatever the file used.
    const std::vector<std::uint8_t> bytes =
        picture.image.convertedTo(colours.createWorkingColourSpace(), colours.renderingIntent())
            .pixels(Platform::PixelForm::Rgba);
    raster_->colour.reserve(bytes.size() / 4);
    raster_->alpha.reserve(bytes.size() / 4);
    // Four bytes make one pixel. Alpha is stored even for an opaque picture; tidyAlpha() removes
    // it later.
    for (std::size_t i = 0; i + 3 < bytes.size(); i += 4) {
        raster_->colour.push_back({bytes[i], bytes[i + 1], bytes[i + 2]});
        raster_->alpha.push_back(bytes[i + 3]);
    }
    return Loaded;
}

int RasterImport::readModel(const std::filesystem::path& file) {
    TessavelReporter reporter;
    Zuv::LeftOut leftOut;
    model_ = Zuv::ReadModelFile(file, {.leftOut = &leftOut}, reporter);
    // A model that was read but has no extent counts as unreadable.
    if (!model_ || model_->extent().isEmpty()) return Unreadable;
    // Parts that were left out only cause a note, and the model is still used.
    if (const std::wstring missing = leftOut.text();
        reportFailures_ && !missing.empty() && !UserDialogue::current().isQuiet())
        UserDialogue::current().alertText(
            Zuv::FormatWideString(Zuv::MessageText(16002), Platform::displayName(file)), missing,
            AlertKind::Note);
    info_.is3D = true;
    info_.value = unitLength(model_->units());
    // Without a known unit the value stays 0 and the kind keeps its default.
    if (info_.value != 0) info_.kind = CutoutSourceInfo::HasUnitLength;
    return Loaded;
}

// As a strip of six faces.
int RasterImport::readPanorama(const std::filesystem::path& file) {
    CubeFaces faces;
    if (!ReadQtvrCube(file, faces)) {
        // Passes on whether the user already knows of the failure, so that load() doesn't report
        // it twice.
        userKnows_ = faces.userKnows;
        return Unreadable;
    }
    raster_ = Zuv::MakeHandle<RasterArray>();
    raster_->width = 6 * faces.size;
    raster_->height = faces.size;
    // Alpha stays empty, which means opaque, so a later change of size has only colours to
    // resample.
    raster_->colour = std::move(faces.strip);
    return Loaded;
}
