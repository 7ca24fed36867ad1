#pragma once

// Conversations: what somebody says, under its key, with two lists of entries for what may follow.

#include <map>
#include <vector>

#include "client/data/DataObject.h"
#include "core/PackFields.h"

struct IdWideTextRecord {
    uint32_t id = 0;
    wpstring text;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, text); }
};

struct IdPairWideTextRecord {
    uint32_t firstId = 0;
    uint32_t secondId = 0;
    wpstring firstText;
    wpstring secondText;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, firstId, secondId, firstText, secondText); }
};

struct ConversationNode {
    wpstring text;
    std::vector<IdWideTextRecord> entries;
    std::vector<IdPairWideTextRecord> pairEntries;

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, text, entries, pairEntries); }
};

class ConversationData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ConversationData;
    // Of a key that stands there twice, the first counts.
    using WideTextRecordMap = std::map<wpstring, ConversationNode>;

    WideTextRecordMap nodes;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override {
        return DataObject::Serialize(cursor) && PackMap(cursor, nodes, RepeatedKeys::FirstCounts);
    }
    bool CopyTo(DataObject& target) const override;
    void Reset() override { nodes.clear(); }
};
