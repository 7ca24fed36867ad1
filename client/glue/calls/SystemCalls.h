#pragma once

// Rules that belong to no thing of the game: each set of them is the one object of a script class, which the game asks
// by the numbers of class and function.
//
//     system_call::RadarRanges(ScriptHost::Machine(), indoors, outdoors);
//
// Without scripts, or without such a class, the answer is 0, and variables stay as they are.

#include "client/glue/containers/Collections.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/qualities/records/gmCharGenResult.h"

template <class Signature>
struct SystemCall;

template <class Result, class... Parameters>
struct SystemCall<Result(Parameters...)> {
    uint32_t id;

    Result operator()(OrnInterpreter* machine, Parameters... arguments) const {
        const OrnHandle system =
            machine ? machine->ClassInstanceHandleByIndex(static_cast<int32_t>(id >> 16)) : NullHandle;
        if (system == NullHandle) return Result();
        OrnProcess process(*machine, system);
        return ScriptCall<Result(Parameters...)>{id}(&process, arguments...).value;
    }
};

namespace system_call {

// --- CharacterGenSystem: what new characters can be; the others of its functions are those of CharacterGen ---
using RaceSexTable = FlatTable<uint32_t, gmRaceSexInfo>;
using SexesOfRaces = FlatTable<uint32_t, std::vector<uint32_t>>;
inline constexpr SystemCall<bool(RaceSexTable& looks)> GetLooks{0x00960005};
inline constexpr SystemCall<bool(SexesOfRaces& sexes)> GetRaces{0x00960006};

// --- InventoryGlobals: how much money can be moved at once ---
inline constexpr SystemCall<uint32_t()> MostMoney{0x00A60001};

// --- RadarControl: how far it reaches ---
inline constexpr SystemCall<uint32_t(float& indoors, float& outdoors)> RadarRanges{0x00A90001};

// --- SkillPanelManager: how skills are shown ---
inline constexpr SystemCall<bool(uint32_t skill, StringInfo& name)> GetSkillName{0x00AD0002};
inline constexpr SystemCall<bool(uint32_t skill, DataID& icon)> GetSkillIcon{0x00AD0003};
inline constexpr SystemCall<bool(uint32_t category, FlatTable<uint32_t, SkillUINode>& nodes)> GetSkillTree{0x00AD0005};

}  // namespace system_call
