#pragma once

// A quest of the player, and the log of all of them, which begins with the newest.

#include "client/qualities/records/RecordMembers.h"
#include "core/List.h"

class gmQuestInfo : public PackObj {
public:
    enum Status : uint32_t {
        InProgress = 0x10000000,
        Failed = 0x20000000,
        Completed = 0x30000000,
        Cancelled = 0x80000000,
    };
    static constexpr int32_t AnyLevel = -999;
    static constexpr double NoTime = -1;

    uint32_t questId = 0;
    StringInfo name;
    StringInfo description;
    uint32_t wordA = 0;  // for scripts, like wordB
    int32_t challengeLevel = 0;
    uint32_t status = 0;
    uint32_t currentPhase = 0;
    StringInfo journal;
    double bestowalTime = NoTime;  // in game time, as all times here
    double finishedTime = NoTime;
    uint32_t hasTimeLimit = 0;
    uint32_t maxedOut = 0;  // it cannot be had once more
    double secondsRemaining = 0;
    double secondsUntilRetry = 0;
    uint32_t wordB = 1;
    uint32_t canBeCancelled = 0;

    // In the order in which scripts tell them.
    void SetAll(uint32_t newQuestId, const StringInfo& newName, const StringInfo& newDescription, uint32_t newWordA,
                uint32_t newPhase, const StringInfo& newJournal, uint32_t newStatus, int32_t newLevel,
                double newBestowalTime, uint32_t isMaxedOut, uint32_t isLimited, double newSecondsRemaining,
                double newFinishedTime, double newSecondsUntilRetry, uint32_t newWordB, uint32_t isCancellable);

    uint32_t GetStatus() const { return status; }
    bool IsMaxedOut() const { return status != InProgress && maxedOut; }
    // Whole seconds: until it ends, or until it can be had again.
    int64_t GetTimeValue() const;
    // How the player reads the status. False, and nothing changes, when it is none.
    bool GetStatusText(StringInfo& out) const;
    wpstring Dump() const;

    template <class Each>
    static void Members(Each each) {
        each("quest_id", Always, &gmQuestInfo::questId);
        each("name", Always, &gmQuestInfo::name);
        each("description", Always, &gmQuestInfo::description);
        each("word_a", Always, &gmQuestInfo::wordA);
        each("status", Always, &gmQuestInfo::status);
        each("current_phase", Always, &gmQuestInfo::currentPhase);
        each("journal", Always, &gmQuestInfo::journal);
        each("challenge_level", Always, &gmQuestInfo::challengeLevel);
        each("bestowal_time", Always, &gmQuestInfo::bestowalTime);
        each("finished_time", Always, &gmQuestInfo::finishedTime);
        each("has_time_limit", Always, &gmQuestInfo::hasTimeLimit);
        each("seconds_remaining", Always, &gmQuestInfo::secondsRemaining);
        each("seconds_until_retry", Always, &gmQuestInfo::secondsUntilRetry);
        each("word_b", Always, &gmQuestInfo::wordB);
        each("can_be_cancelled", Always, &gmQuestInfo::canBeCancelled);
        each("maxed_out", Never, &gmQuestInfo::maxedOut);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

class gmQuestInfoList : public List<gmQuestInfo>, public PackObj {
public:
    using List::Remove;

    // Whether it is new. A quest that is there keeps its place, even if it was bestowed anew; a new one stands behind
    // those of the same time.
    bool AddOrUpdate(const gmQuestInfo& quest);
    // Always true, which scripts rely on; without such a quest `out` stays as it is.
    bool Find(uint32_t questId, gmQuestInfo& out) const;
    // The last one with the id of the given quest, which becomes a copy of it.
    bool Remove(gmQuestInfo& quest);
    wpstring Dump() const;

    // Reading keeps the order of the bytes.
    bool Serialize(PackCursor& cursor) override { return PackList(cursor, static_cast<List&>(*this)); }
};
