#include "toolkit/viewcontrols.h"

#include <utility>

#include "toolkit/filenameview.h"
#include "toolkit/splitter.h"

using namespace Platform;

// Wrappers are made before their window is loaded, which needs the views' classes.
FilenameControl::FilenameControl() { RegisterFilenameView(); }
SplitterControl::SplitterControl(Keeps itsKept) : kept(itsKept) { RegisterSplitter(); }

void FilenameControl::setPath(const std::wstring& pathOrAddress) {
    url = pathOrAddress.find(L"://") != std::wstring::npos;
    control().setData(0, Path, pathOrAddress);
}

Status SplitterControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    control().setData(0, Type, static_cast<int>(kept));
    const std::vector<View> panes = control().subviews();
    if (panes.size() < 2) return NoError;
    View left = panes[0], right = panes[1];
    if (right.frame().x <= left.frame().x) std::swap(left, right);
    const double width = left.frame().width, both = width + right.frame().width;
    control().setData(0, FirstPane, left);
    control().setData(0, SecondPane, right);
    setRatio(both > 0 ? static_cast<float>(width / both) : 0.5f);
    return NoError;
}

float SplitterControl::getRatio() const {
    float ratio = 0.2f;
    control().getData(0, Ratio, ratio);
    return ratio;
}

void SplitterControl::setRatio(float ratio) { control().setData(0, Ratio, ratio); }
void SplitterControl::setSecondPane(View view) { control().setData(0, SecondPane, view); }
