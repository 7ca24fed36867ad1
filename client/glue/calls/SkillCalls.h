#pragma once

// What the player has learned, what it costs to learn more, and when he can use it again.

#include "client/glue/calls/WeenieCall.h"

namespace weenie_call {

// --- what he can spend ---
inline const WeenieCall<uint64_t()> Experience{0x1E};
inline const WeenieCall<uint32_t()> SkillPoints{0x1F};
inline const WeenieCall<uint32_t()> HeritagePoints{0xF0};

// Whether he may learn skills of a category, and where its tree begins.
inline const WeenieCall<bool(uint32_t category, uint32_t& root)> HasCategory{0x20};
inline const WeenieCall<bool(uint32_t skill)> IsTrained{0x21};
inline const WeenieCall<bool(uint32_t skill)> IsBeingUntrained{0x22};
inline const WeenieCall<bool(uint32_t skill)> IsHeritageSkill{0xF2};
// What it is by nature, and with all that lies on him.
inline const WeenieCall<bool(uint32_t skill, uint32_t& base, uint32_t& current)> GetSkillLevel{0x27};

// Why he cannot; 0 when he can.
inline const WeenieCall<uint32_t(uint32_t skill)> CheckTrain{0x23};
inline const WeenieCall<uint32_t(uint32_t skill)> CheckUntrain{0x24};
inline const WeenieCall<uint32_t(uint32_t skill)> CheckRaise{0x25};
inline const WeenieCall<uint32_t(uint32_t skill)> TrainCost{0x28};
inline const WeenieCall<uint64_t(uint32_t skill)> RaiseCost{0x26};
inline const WeenieCall<uint64_t(uint32_t skill)> UntrainCost{0x2A};
inline const WeenieCall<void(uint32_t skill)> Train{0x2B};
inline const WeenieCall<void(uint32_t skill)> Untrain{0x2C};
inline const WeenieCall<void()> CancelUntraining{0x2D};
inline const WeenieCall<void(uint32_t skill)> Raise{0x2E};

// --- what he can do with them ---
inline const WeenieCall<bool(uint32_t ability)> IsUsable{0x31};
// In seconds. False when he need not wait.
inline const WeenieCall<bool(uint32_t ability, float& total, float& remaining)> GetWaitingTime{0x2F};

}  // namespace weenie_call
