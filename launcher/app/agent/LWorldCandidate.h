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

// A character with whom he may go on there, where a log-in service knows them.
struct LCharacterCandidate {
    LWorldCandidate world;
    std::u16string name;

    std::u16string GetLabel() const { return name + u'@' + world.name; }
};

}  // namespace launcher
