// The player's quests, which his script keeps.

#include "client/glue/game/RecordNatives.h"
#include "client/qualities/records/gmQuestInfo.h"

namespace {

// The fields have getters only; a script writes a quest through SetAll. GetField1 reads wordB.
constexpr NativeMethod QuestMethods[] = {
    {1, "GetId", Getter<&gmQuestInfo::questId>},
    {2, "GetName", Getter<&gmQuestInfo::name>},
    {3, "GetJournal", Getter<&gmQuestInfo::journal>},
    {4, "Dump", Member<&gmQuestInfo::Dump>},
    {5, "SetAll", Member<&gmQuestInfo::SetAll>},
    {6, "GetStatus", Member<&gmQuestInfo::GetStatus>},
    {7, "GetDescription", Getter<&gmQuestInfo::description>},
    {8, "GetField1", Getter<&gmQuestInfo::wordB>},
};
const GlueType<gmQuestInfo> quest(160, "gmQuestInfo");
const NativesOf<gmQuestInfo> questNatives(QuestMethods);

using Log = gmQuestInfoList;

// Append always answers true, while Find, Remove and TakeFirst hand on the log's own result. Find
// and TakeFirst write the quest into the script's record, so the script has to look at the answer
// before it uses that record.
constexpr NativeMethod LogMethods[] = {
    {1, "Append", Plain<[](Log& log, const gmQuestInfo& added) { return log.Append(added), true; }>},
    {2, "AddOrUpdate", Plain<[](Log& log, const gmQuestInfo& changed, OrnVariable<uint32_t> isNew) {
         // Two results: the variable gets what AddOrUpdate returns, while the method's own answer
         // is true in either case.
         isNew.Set(log.AddOrUpdate(changed));
         return true;
     }>},
    {3, "Find", Plain<[](const Log& log, uint32_t id, OrnReferred<gmQuestInfo> out) { return log.Find(id, *out); }>},
    {4, "Remove", Plain<[](Log& log, gmQuestInfo& removed) { return log.Remove(removed); }>},
    {5, "TakeFirst", Plain<[](Log& log, OrnReferred<gmQuestInfo> out) { return log.PopFront(*out); }>},
    {6, "Count", Plain<[](const Log& log) { return OrnCount{log.Count()}; }>},
    {7, "Dump", Member<&Log::Dump>},
};
const GlueType<Log> log(161, "gmQuestInfoList");
const NativesOf<Log> logNatives(LogMethods);

}  // namespace
