#pragma once

// What the patch client keeps of each file in a patch list. The owner fills the size and the flag.

#include <cstdint>

#include "online/FilePath.h"
#include "online/PSString.h"

namespace online {

class PatchFileEntry {
public:
    const PSWideString& GetPart0() const { return parts[0]; }
    const PSWideString& GetPart1() const { return parts[1]; }
    const PSWideString& GetPart2() const { return parts[2]; }
    const PSWideString& GetPart3() const { return parts[3]; }
    uint32_t GetSize() const { return size; }
    const PSWideString& GetTextA() const { return textA; }
    const PSString& GetTextB() const { return textB; }
    bool GetFlag() const { return flag; }

    bool IsPart3Empty() const { return parts[3].IsEmpty(); }
    bool HasTextA() const { return !textA.IsEmpty(); }
    bool HasTextB() const { return !textB.IsEmpty(); }
    bool HasTextAOnly() const { return HasTextA() && !HasTextB(); }

    // Parts 2, 1 and 0, with "/" between.
    PSWideString GetRelativePath() const {
        FilePath path(parts[2]);
        path.Append(parts[1]);
        path.Append(parts[0]);
        PSWideString text = path.Path();
        text.ReplaceAll(u"\\", u"/");
        return text;
    }

    PSWideString parts[4];
    uint32_t size = 0;
    PSWideString textA;
    PSString textB;
    bool flag = false;
};

}  // namespace online
