/*
 * Fills a pop-up button with the text of each blend type in numeric order, once it is attached.
 */
#include "tessavel/controls/blendmodelist.h"

#include "tvlmain/stages/blendtype.h"
#include "zuvcore/messages.h"

BlendModeList::BlendModeList()
    : DropListControl([](Platform::Menu menu) {
          // Emptied first, because each rebuild appends the full list.
          menu.removeItems(1, menu.itemCount());
          for (int type = 0; type < BlendTypeCount; type++)
              menu.append(Zuv::MessageText(std::uint32_t(BlendModeMessage(type))));
      }) {}

Platform::Status BlendModeList::attach(Platform::Window window, int controlId) {
    const Platform::Status status = DropListControl::attach(window, controlId);
    if (!status) rebuildMenu();
    return status;
}
