/*
 * Replaces the alert output by one that hands texts to a function and answers as agreed, save for
 * alerts with a cancel button, until the destructor puts the former output back.
 */
#include "tessavel/scripts/alertsnoted.h"

#include <utility>

namespace {

// A count, not a flag, since these objects nest: a whole run has one, and each document in it
// another.
int scopes = 0;

}  // namespace

AlertsNoted::AlertsNoted(std::function<void(const std::wstring& text)> note)
    : before(SetAlertOutput([note = std::move(note)](const std::wstring& text, AlertKind kind) {
          constexpr int shown = 0, agreed = 1;
          if (kind == AlertKind::CautionWithCancel || kind == AlertKind::NoteWithCancel) return shown;
          note(text);
          return agreed;
      })) {
    ++scopes;
}

AlertsNoted::~AlertsNoted() {
    --scopes;
    SetAlertOutput(before);
}

bool AlertsNoted::areOn() { return scopes > 0; }
