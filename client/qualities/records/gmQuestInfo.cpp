/*
 * Keeps quests in a log by the time of their bestowal, newest first, and turns them into text for
 * the player or for dumps. Much hangs on the status: it selects which of two countdowns is told,
 * which message is built and which lines a dump has. The log searches by id from the front when it
 * updates or finds, and from the back when it removes.
 */
#include "client/qualities/records/gmQuestInfo.h"

#include <cmath>

#include "core/ids/StringTables.h"

namespace {

// A text that was never set is shown as a message about it, and this one as nothing.
StringInfo TextOrNothing(const StringInfo& text) {
    // A text counts as set when it is a literal or has a token; the replacement is made a literal,
    // so it needs no token.
    if (text.IsLiteral() || text.GetToken()) return text;
    StringInfo nothing;
    nothing.SetLiteral({});
    return nothing;
}

}  // namespace

void gmQuestInfo::SetAll(uint32_t newQuestId, const StringInfo& newName, const StringInfo& newDescription,
                         uint32_t newWordA, uint32_t newPhase, const StringInfo& newJournal, uint32_t newStatus,
                         int32_t newLevel, double newBestowalTime, uint32_t isMaxedOut, uint32_t isLimited,
                         double newSecondsRemaining, double newFinishedTime, double newSecondsUntilRetry,
                         uint32_t newWordB, uint32_t isCancellable) {
    questId = newQuestId;
    name = newName;
    description = newDescription;
    wordA = newWordA;
    currentPhase = newPhase;
    journal = newJournal;
    status = newStatus;
    challengeLevel = newLevel;
    bestowalTime = newBestowalTime;
    maxedOut = isMaxedOut;
    hasTimeLimit = isLimited;
    secondsRemaining = newSecondsRemaining;
    finishedTime = newFinishedTime;
    secondsUntilRetry = newSecondsUntilRetry;
    wordB = newWordB;
    canBeCancelled = isCancellable;
}

int64_t gmQuestInfo::GetTimeValue() const {
    const double seconds = status == InProgress ? secondsRemaining : secondsUntilRetry;
    // The cast drops the fraction, so 59.9 gives 59. Casting a double beyond the range of int64_t
    // is undefined, and a NaN fails the comparison, so both take the 0.
    return std::abs(seconds) < 0x1p63 ? static_cast<int64_t>(seconds) : 0;  // what is no number is 0, too
}

bool gmQuestInfo::GetStatusText(StringInfo& out) const {
    // Built apart from out, so that an unknown status can return with out untouched.
    StringInfo text;
    text.SetTable(string_table::Interface);
    const DataID table = text.GetTable();
    switch (status) {
        case InProgress:
            text.SetRaw(StringHash("ID_Quest_Description"), table);
            // AnyLevel is a marker, not a level: -999 puts in a text by its token, while 12 puts
            // in the number 12.
            if (challengeLevel == AnyLevel) {
                text.SetVariableToken(StringHash("LEVEL"), StringHash("ID_Quest_ChallengeLevelAny"));
            } else {
                text.SetVariableInt(StringHash("LEVEL"), challengeLevel);
            }
            break;
        case Failed: text.SetRaw(StringHash("ID_Quest_Failed"), table); break;
        case Completed: text.SetRaw(StringHash("ID_Quest_Completed"), table); break;
        case Cancelled: text.SetRaw(StringHash("ID_Quest_Cancelled"), table); break;
        default: return false;
    }
    text.SetVariableStringInfo(StringHash("DESC"), TextOrNothing(description));
    text.SetVariableStringInfo(StringHash("JOURNAL"), TextOrNothing(journal));
    out = std::move(text);
    return true;
}

wpstring gmQuestInfo::Dump() const {
    wpstring text(u"\n-- gmQuestInfo contains: --\n");
    text.AppendFormat(u"  QuestID: 0x%08X.\n", questId);
    text.AppendFormat(u"  Quest Status: 0x%08X.\n", status);
    text.AppendFormat(u"  Current Phase: %lu.\n", currentPhase);
    text.AppendFormat(u"  Challenge Level: %d.\n", challengeLevel);
    text.AppendFormat(u"  Bestowal Timestamp: %f.\n", bestowalTime);
    if (status != InProgress) {
        text.AppendFormat(u"  Finished Timestamp: %f.\n", finishedTime);
        text.AppendFormat(u"  Seconds until retry: %f.\n", secondsUntilRetry);
        if (maxedOut) text.Append(u"  Quest is maxed out.\n");
    } else if (hasTimeLimit) {
        text.AppendFormat(u"    Seconds remaining: %f.\n", secondsRemaining);
        text.AppendFormat(u"    Can Be Cancelled: %d.\n", canBeCancelled != 0);
    }
    text.Append(u"-----------------------\n");
    return text;
}

bool gmQuestInfoList::AddOrUpdate(const gmQuestInfo& quest) {
    for (gmQuestInfo& old : *this) {
        if (old.questId != quest.questId) continue;
        old = quest;
        return false;
    }
    // Goes past quests that are newer or of the same time: with times 30, 20, 10, a new 20 lands
    // before the 10. An update above leaves the place alone, so the times need not fall steadily
    // afterwards.
    Node* next = First();
    while (next && !(next->value.bestowalTime < quest.bestowalTime))
        next = next->next;
    InsertBefore(next, quest);
    return true;
}

bool gmQuestInfoList::Find(uint32_t questId, gmQuestInfo& out) const {
    for (const gmQuestInfo& quest : *this) {
        if (quest.questId != questId) continue;
        // The first match wins. As the result does not tell whether there was one, a caller can
        // compare out.questId, provided it did not hold that id before.
        out = quest;
        break;
    }
    return true;
}

bool gmQuestInfoList::Remove(gmQuestInfo& quest) {
    Node* node = Last();
    while (node && node->value.questId != quest.questId)
        node = node->previous;
    if (!node) return false;
    // Copied out before the node is removed, as its value goes with it.
    quest = node->value;
    return Remove(node);
}

wpstring gmQuestInfoList::Dump() const {
    wpstring text(u"-- gmQuestInfoList elements: --\n");
    uint32_t number = 0;
    for (const gmQuestInfo& quest : *this)
        text.AppendFormat(u"  Element %lu) %s\n", ++number, quest.Dump());
    text.Append(u"-- End gmQuestInfoList elements --\n");
    return text;
}
