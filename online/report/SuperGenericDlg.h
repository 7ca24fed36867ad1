#pragma once

// A text and what the user may answer to it. The program that reports crashes shows it, so a library can ask whatever
// its host does with windows. Without a desktop nobody is asked.

#include <vector>

#include "online/PSString.h"

namespace online {

struct SuperGenericDlgParams {
    PSString title;
    PSString text;
    std::vector<PSString> buttons;
    uint32_t timeout = 0;  // milliseconds, after which the dialog goes away; 0: it stays
};

// Which button was pressed; -1 for none.
int ShowSuperGenericDlg(const SuperGenericDlgParams& params);

}  // namespace online
