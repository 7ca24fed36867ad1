#pragma once

// Who made a generated file, when, and from what.

#include <array>

#include "core/PString.h"
#include "core/document/PFileNode.h"

class HeaderInfo {
public:
    enum Slot : uint8_t {
        UserName,
        MachineName,
        PreprocTime,
        CompatabilityVersion,
        ToolVersion,
        SourceFileName,
        PreprocOptions,
        Count
    };

    void Set(Slot slot, const PString& text) { texts[slot] = text; }
    // User, machine and time are those of now.
    void Fill();

    // A line for each text that is there, behind the prefix.
    PString Format(const PString& prefix) const;
    // The same below the node.
    void WriteToNode(PFileNode& node) const;

private:
    std::array<PString, Count> texts;
};
