#pragma once

// What there can be in the world, as texts that a person can edit. Each has a name, and below it what the client is
// told of it (the fields of message 0x10058) and the class of its script:
//
//     guard
//     [
//         script [ Guard ]
//         room [ lantern_tower.rooms/lamp_room  1 0 33.1  90 ]     # the same inside of a house, in the metres of its rooms
//         visual [ parent [ guard.vd ] ]
//         at [ 1655.5 1288.5 180 ]     # there from the beginning, in metres and degrees as in lanthorp.things; again for another one
//         weenie [ class [ guard.qualities ] stringinfo [ Name [ village.stt:Guard ] ] ]
//     ]

#include <map>

#include "standin/game/Being.h"
#include "tools/datamaker/RecordText.h"

namespace standin {

class ThingBook {
public:
    explicit ThingBook(RecordText::IdOf idOfSource) : text(std::move(idOfSource)) {}

    // False, having said why, for what makes no sense.
    bool ReadFile(const std::string& path);
    // Null when nobody has told of it.
    const ThingText* Find(const PString& name) const {
        const auto found = things.find(name);
        return found == things.end() ? nullptr : &found->second;
    }
    const std::map<PString, ThingText>& All() const { return things; }

private:
    void Read(PFileNode& block);

    const RecordText text;
    std::map<PString, ThingText> things;
};

}  // namespace standin
