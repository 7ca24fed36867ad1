#pragma once

// How levels are written on the pages of skills and crafts.

#include "client/ui/UIElement.h"
#include "client/ui/UITexts.h"

namespace skill_text {

// What lies on the player may have made him better or worse.
constexpr uint32_t Better = UIName("buff"), Worse = UIName("debuff");

struct Level {
    uint32_t base = 0, current = 0;

    uint32_t State() const { return current > base ? Better : current < base ? Worse : ui_state::Stateless; }
    // The texts for a level that is as it should be, higher and lower; with the difference where that is told.
    StringInfo ToText(const char* usual, const char* higher, const char* lower, bool tellsChange) const {
        const bool isTold = tellsChange && base != current;
        StringInfo text = InterfaceText(!isTold ? usual : current > base ? higher : lower);
        text.SetVariableUInt(StringHash("level"), current);
        if (isTold) text.SetVariableUInt(StringHash("value"), std::max(base, current) - std::min(base, current));
        return text;
    }
};

}  // namespace skill_text
