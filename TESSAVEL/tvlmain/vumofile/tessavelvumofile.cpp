#include "tvlmain/vumofile/tessavelvumofile.h"

// The format's reader and writer are still to come: until then no file can be opened or saved.
int TessavelVumoFile::Read(VumoDocument&, const std::filesystem::path&, bool) { return -21; }
int TessavelVumoFile::Write(VumoDocument&, Platform::SafeFile&, const std::wstring&, bool) { return -21; }
