#pragma once

#include <string>

namespace Platform {
class SafeFile;
}

// Ends the writing of a document, which a format has done with this status: 0 puts the file in its place. The
// format only knows that it couldn't write; the result also says why.
int FinishWriting(Platform::SafeFile& file, int status);

// For the user. What isn't there can only be the folder.
std::wstring WriteErrorText(int status);
