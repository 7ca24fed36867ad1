#pragma once

// How a character is made is ruled by scripts: by the functions of their object "CharacterGenSystem", whose numbers stand
// beside the operations here. Whoever runs scripts implements them. As they stand, no such object is there: all answer 0
// and leave everything as it is.

#include <vector>

#include "core/PString.h"

class Position;
class StringInfo;
class VisualDesc;
class gmCharGenResult;

class CharacterGen {
public:
    virtual ~CharacterGen() = default;

    virtual uint32_t CurrentSelection(uint32_t& /*selection*/) { return 0; }                                // 0x960001
    virtual uint32_t FirstSelection(uint32_t& /*selection*/) { return 0; }                                  // 0x960002
    virtual uint32_t QueryText(uint32_t, uint32_t, uint32_t, StringInfo& /*text*/) { return 0; }            // 0x960007
    virtual uint32_t QueryWithList(uint32_t, uint32_t, uint32_t, std::vector<uint32_t>&) { return 0; }      // 0x960008
    virtual uint32_t ListPositions(uint32_t, uint32_t, std::vector<uint32_t>& /*keys*/) { return 0; }       // 0x960009
    virtual uint32_t GetPosition(uint32_t /*key*/, Position& /*position*/) { return 0; }                    // 0x96000A
    virtual uint32_t QuerySelectorData(uint32_t, uint32_t) { return 0; }                                    // 0x96000B
    virtual uint32_t Validate(const gmCharGenResult& /*choices*/) { return 0; }                             // 0x96000C
    virtual uint32_t FillDefaults(gmCharGenResult& /*choices*/) { return 0; }                               // 0x96000E
    virtual uint32_t ApplyWithValue(uint32_t /*value*/, gmCharGenResult& /*choices*/) { return 0; }         // 0x96000F
    virtual uint32_t QueryAppearance(uint32_t, const gmCharGenResult&, VisualDesc& /*look*/) { return 0; }  // 0x960010
    virtual uint32_t CheckText(const wpstring& /*text*/, wpstring& /*better*/) { return 0; }                // 0x960011
};
