#include "tarvek/files/renderfiles.h"

#include "toolkit/alerts.h"
#include "zuvcore/messages.h"

namespace {

bool refuse() {
    AlertMessage(21003, AlertKind::Caution);
    return false;
}

}  // namespace

bool RenderDepthImageFile(CTarvekDoc&, const std::filesystem::path&, bool) { return refuse(); }
bool RenderPanoramaFile(CTarvekDoc&, const std::filesystem::path&, bool) { return refuse(); }
bool RunExportSelector(std::vector<const Zuv::Material*>&) { return true; }
