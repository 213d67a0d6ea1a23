#pragma once

#include <functional>
#include <memory>

#include "kstnkr/xml/krxmlrec.h"
#include "zuvcore/viewdefinition.h"

// The "View" element of saved views and of windows' photos.
namespace Zuv {

void WriteView(XMLWriter& writer, const ViewRecord& view);

namespace XMLR {

std::unique_ptr<KRXMLRec> ReadView(std::function<void(const ViewDefinition&)> done);

}  // namespace XMLR
}  // namespace Zuv
