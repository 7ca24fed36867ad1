#pragma once

#include <string>

namespace launcher {

// A world that the player may choose.
struct LWorldCandidate {
    std::u16string name;
    std::u16string description{};  // as the launcher knows the world; see WorldCategories.h
    bool isOpen = false;
    bool isSpecial = false;  // as the log-in service marks it
    bool isHostile = false;  // players fight players there
};

}  // namespace launcher
