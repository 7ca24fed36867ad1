#pragma once

// The members of one enumeration while it is compiled. Each gets its number here, in one of three ways:
//
//     Classed      members of each class count for themselves: fundamental ones 1, 2, 3, ..., those for code 0x40000001,
//                  ..., all others 0x80000001, ... An enumeration with a base has its level in bits 24 to 29.
//     Sequential   all count together
//     BitField     each has a bit of its own
//
// A number that is taken, here or in the base, is passed over.

#include <map>
#include <optional>
#include <set>
#include <vector>

#include "client/data/EnumMapper.h"
#include "core/document/PFileNode.h"

struct EnumEntry {
    static constexpr uint32_t NoValue = 0xFFFFFFFF;

    PString name;
    uint32_t value = 0;
    bool fundamental = false;  // these two decide the class, and in which file the member is written
    bool code = false;
    bool valueAssigned = false;
    bool forced = false;  // the source tells the value
    bool noMap = false;   // is listed, but not in the mapper
    PString symbol;       // the name in headers
    PString fileName;
    bool clientSide = true;
    bool serverSide = true;
    bool internal = false;
    PString comment;
    RefHandle<PFileNode> dataNode;  // what else the source tells of the member

    // The order in headers.
    bool Before(const EnumEntry& other) const;
};

class EnumMapperBuilder {
public:
    enum class Numbering : uint8_t { Classed, Sequential, BitField };
    using Values = std::map<PString, uint32_t, EnumMapper::NoCaseLess>;

    // Sequential numbers begin with the given one; without it, and without a base, with 0.
    void SetNumbering(Numbering mode, std::optional<uint32_t> firstValue = {});
    // Comes after SetNumbering, and must outlive this.
    void SetBase(const EnumMapperBuilder& baseBuilder);
    // A number that was given in an earlier run. The name's member, should it come, has to be added with it.
    void Remember(const PString& name, uint32_t value);

    // The member's value, or that of an earlier one with the same name. NoValue, and nothing is added, when all bits
    // are taken.
    uint32_t AddEntry(EnumEntry entry);
    void Sort();

    const std::vector<EnumEntry>& Entries() const { return entries; }
    const EnumMapper& Mapper() const { return mapper; }
    EnumMapper& Mapper() { return mapper; }
    // All members, and the names that were remembered.
    const Values& AllNames() const { return allNames; }

private:
    uint32_t NumberFor(const EnumEntry& entry);
    uint32_t NextFree(uint32_t& counter) const;
    uint32_t NextBit();
    bool ValueInUse(uint32_t value) const;

    const EnumMapperBuilder* base = nullptr;
    uint32_t enumIndex = 0;  // how many bases there are below
    Numbering numbering = Numbering::Classed;
    bool hasFirstValue = false;
    uint32_t nextValue = 1;  // of fundamental members; of all in the other ways of numbering
    uint32_t nextCodeValue = 0x40000001;
    uint32_t nextOtherValue = 0x80000001;

    std::vector<EnumEntry> entries;
    EnumMapper mapper;
    Values ownNames;
    Values allNames;
    std::set<uint32_t> allValues;
};
