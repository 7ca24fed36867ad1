#pragma once

// A text that was read, and the name of the file that it came from. It never changes: nodes point into it.

#include <algorithm>
#include <cstdint>

#include "core/PString.h"
#include "core/RefCounted.h"

struct PFileSource final : RefCounted {
    explicit PFileSource(PString sourceName, PString sourceText = {})
        : name(std::move(sourceName)), text(std::move(sourceText)) {}

    // Lines and columns count from 1, and so do places: place 0 is none and has line and column 0. Only messages ask
    // for them, so they are not kept but counted anew.
    uint32_t LineAt(uint32_t place) const {
        const std::string_view before = Before(place);
        return place ? static_cast<uint32_t>(std::count(before.begin(), before.end(), '\n') + 1) : 0;
    }
    uint32_t ColumnAt(uint32_t place) const {
        const std::string_view before = Before(place);
        return place ? static_cast<uint32_t>(before.size() - (before.rfind('\n') + 1) + 1) : 0;
    }

    const PString name;
    const PString text;

private:
    std::string_view Before(uint32_t place) const { return text.AsView().substr(0, place ? place - 1 : 0); }
};
