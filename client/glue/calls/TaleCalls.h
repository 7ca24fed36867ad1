#pragma once

// What happens to the player, and what he reads about it: effects, examinations, quests and the story.

#include "client/glue/calls/WeenieCall.h"
#include "client/qualities/records/ExaminationProfile.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/qualities/records/gmQuestInfo.h"

namespace weenie_call {

// He sees the world, and hears of its events from now on.
inline const WeenieCall<void()> BeginPlay{0x6A};
inline const WeenieCall<void()> AcceptResurrection{0x6B};
inline const WeenieCall<void()> DeclineResurrection{0x100};
// He says yes to what he was asked about two objects.
inline const WeenieCall<void(InstanceID first, InstanceID second, uint32_t value)> Confirm{0xD2};
// The server knows again who he is.
inline const WeenieCall<void()> ReAuthenticated{0xF5};

inline const WeenieCall<bool(std::vector<EffectUINode>& effects)> GetEffects{0x62};

inline const WeenieCall<void(const ExaminationRequest& request)> Examine{0x66};
// Asks for these sections of what he examines.
inline const WeenieCall<void(uint32_t sections)> ExamineSections{0x67};
inline const WeenieCall<void()> EndExamination{0x68};
// What stands inside an entry of an examination, by what the entry was made of.
inline const WeenieCall<void(uint32_t value, uint32_t element, uint32_t section, ExaminationProfile& answer)> GetNested{
    0xFF};

inline const WeenieCall<bool(gmQuestInfoList& quests)> GetQuests{0x8E};
inline const WeenieCall<bool(uint32_t quest)> CancelQuest{0x11B};
inline const WeenieCall<bool(gmActInfoList& acts)> GetActs{0x8F};
// He has seen these scenes.
inline const WeenieCall<void(const gmSceneInfoList& scenes)> EndStory{0x90};

}  // namespace weenie_call
