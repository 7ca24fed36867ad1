#pragma once

// The file that reports are written to. There is none at first.

#include "core/PString.h"

class ReportFile {
public:
    // Begins the file anew, unless it is the present one. An empty path closes it. False when it cannot be opened, as
    // when another program writes to it; then there is none.
    static bool SetPath(const PString& path);
    static PString GetPath();
    static void Write(const PString& text);
};
