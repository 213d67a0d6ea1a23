/*
 * Gives the calls that need the drawing program their default bodies, which throw NotImplemented
 * with the name of what was asked for. It also keeps the one FileLayer that is installed for the
 * whole process: current() answers with it, or with a plain FileLayer that throws when there is
 * none.
 */
#include "kstnkr/records/filelayer.h"

#include <atomic>

namespace Zuv {

void NotHere(const wchar_t* name) { throw NotImplemented(name); }

namespace KSTNFile {

void Writer::writeData(Quark) { NotHere(L"KSTNFile::writeData"); }
void Writer::writeData(const LayLinkPath&) { NotHere(L"KSTNFile::writeData"); }
void Writer::writeData(const PriLinkPath&) { NotHere(L"KSTNFile::writeData"); }
void Writer::writeColour(const DrawingColour&) { NotHere(L"KRXMLRec::writeColour"); }
DrawingColour Reader::requiredColour() { NotHere(L"KRXMLRec::requiredColour"); }

}  // namespace KSTNFile

std::span<const std::byte> DIBitmap::bits() const { NotHere(L"DIBitmap::bits"); }
std::span<const std::byte> DIBitmap::fileData() const { NotHere(L"DIBitmap::fileData"); }

namespace {

std::atomic<FileLayer*> installed{nullptr};

}  // namespace

FileLayer& FileLayer::current() {
    // Never deleted, so the reference stays good even while the program is ending.
    static FileLayer& nothing = *new FileLayer;
    FileLayer* layer = installed;
    return layer ? *layer : nothing;
}

std::shared_ptr<void> FileLayer::install(FileLayer& layer) {
    // The result owns no layer: its pointer is the one installed before, and its deleter puts that
    // back, even if it is null. The new layer must outlive the result. Nested installations have
    // to end in reverse order; if the outer one ended first, the inner one would later bring the
    // outer layer back.
    return {installed.exchange(&layer), [](void* before) { installed = static_cast<FileLayer*>(before); }};
}

// NotHere() is declared noreturn, which is why these bodies need no return value.
int FileLayer::analyzeFileType(const std::wstring&) const { NotHere(L"analyzeFileType"); }
std::wstring FileLayer::build_abs_path(const std::wstring&, const std::wstring&) const {
    NotHere(L"build_abs_path");
}
std::wstring FileLayer::getDirectory(const std::wstring&) const { NotHere(L"getDirectory"); }
bool FileLayer::isURL(const std::wstring&) const { NotHere(L"isURL"); }
std::wstring FileLayer::formatDateTime(double) const { NotHere(L"formatDateTime"); }
std::span<const DrawingUnit> FileLayer::unitTable() const { NotHere(L"unitTable"); }
void FileLayer::flag_bod_modified(const KRDMSRec&) const { NotHere(L"flag_bod_modified"); }
bool FileLayer::isValidMnemonic(const std::wstring&) const { NotHere(L"Attrstyle::valid"); }
bool FileLayer::isValidDefinitionText(const std::wstring&) const {
    NotHere(L"KRText::checkDefinitionTextValid");
}
std::unique_ptr<DIBitmap> FileLayer::newBitmap(std::span<const std::byte>) const {
    NotHere(L"DIBitmap::DIBitmap");
}

}  // namespace Zuv
