#pragma once

#include <functional>
#include <string>

#include "toolkit/alertoutput.h"

// Scripts wait for nobody. While this lives, the function gets what messages would say; only questions show.
class AlertsNoted {
public:
    explicit AlertsNoted(std::function<void(const std::wstring& text)> note);
    ~AlertsNoted();
    AlertsNoted(const AlertsNoted&) = delete;
    AlertsNoted& operator=(const AlertsNoted&) = delete;

    static bool areOn();

private:
    const AlertOutput before;
};
