#pragma once

// How a character is made is ruled by scripts: by the functions of their object "CharacterGenSystem", whose numbers
// ScriptCharacterGen has. Whoever runs scripts implements them. As they stand, no such object is there: all answer 0
// and leave everything as it is.

#include <vector>

#include "core/FlatTable.h"
#include "core/PString.h"

class Position;
class StringInfo;
class VisualDesc;
class gmCharGenResult;
class gmRaceSexInfo;

class CharacterGen {
public:
    virtual ~CharacterGen() = default;

    virtual uint32_t CurrentSelection(uint32_t& /*selection*/) { return 0; }
    virtual uint32_t FirstSelection(uint32_t& /*selection*/) { return 0; }
    // By the sum of race and sex.
    virtual bool GetLooks(FlatTable<uint32_t, gmRaceSexInfo>& /*looks*/) { return false; }
    virtual bool GetRaces(FlatTable<uint32_t, std::vector<uint32_t>>& /*sexes*/) { return false; }
    // What a feature is called, and the values that it can have.
    virtual uint32_t QueryText(uint32_t /*race*/, uint32_t /*sex*/, uint32_t /*feature*/, StringInfo&) { return 0; }
    virtual uint32_t QueryWithList(uint32_t /*race*/, uint32_t /*sex*/, uint32_t /*feature*/, std::vector<float>&) {
        return 0;
    }
    virtual uint32_t ListPositions(uint32_t, uint32_t, std::vector<uint32_t>& /*keys*/) { return 0; }
    virtual uint32_t GetPosition(uint32_t /*key*/, Position& /*position*/) { return 0; }
    // The description of a figure.
    virtual uint32_t QuerySelectorData(uint32_t /*race*/, uint32_t /*sex*/) { return 0; }
    virtual uint32_t Validate(const gmCharGenResult& /*choices*/) { return 0; }
    virtual uint32_t FillDefaults(gmCharGenResult& /*choices*/) { return 0; }
    // Other values for the features of a mask.
    virtual uint32_t ApplyWithValue(uint32_t /*mask*/, gmCharGenResult& /*choices*/) { return 0; }
    virtual uint32_t QueryAppearance(uint32_t /*figure*/, const gmCharGenResult&, VisualDesc& /*look*/) { return 0; }
    virtual uint32_t CheckText(const wpstring& /*text*/, wpstring& /*better*/) { return 0; }
};
