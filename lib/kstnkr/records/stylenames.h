#pragma once

#include "zuvcore/quark.h"

// Names that records begin with, and compare with.
namespace Zuv {

struct StyleNames {
    Quark defaultCharstyle{L"DEFAULT"}, defaultLightstyle{L"NONE"}, defaultLinestyle{L"DEFAULT"};
    Quark blankLinestyle{L"BLANK"}, defaultMatstyle{L"DEFAULT"};
    Quark empty{L""};
    Quark bmpFormat{L"BMP"};
};

inline const StyleNames& Styles() {
    static const StyleNames& names = *new StyleNames;
    return names;
}

}  // namespace Zuv
