/*
 * Passes document changes on to the display, or merges them into the innermost ChangesGathered of
 * that document while one lives.
 */
#include "tvlmain/document/documentchange.h"

#include <exception>

namespace {

ChangesGathered* innermost = nullptr;

}  // namespace

ChangesGathered::ChangesGathered(VumoDocument& itsDocument) : document(itsDocument), outer(innermost) {
    innermost = this;
}

ChangesGathered::~ChangesGathered() noexcept(false) {
    // Unlinked first, or the call below would add the changes to this object and lose them.
    innermost = outer;
    if (changes && !std::uncaught_exceptions()) DocumentChanged(document, changes);
}

void DocumentChanged(VumoDocument& document, int what) {
    for (ChangesGathered* each = innermost; each; each = each->outer)
        if (&each->document == &document) {
            each->changes |= what;
            return;
        }
    DocumentDisplay::current().documentChanged(document, what);
}
