#pragma once

// Names and objects that the server sends along. The client has no use for them.

#include <vector>

#include "core/InstanceID.h"
#include "core/PresentMembers.h"

class NameIdListRecord : public PackObj {
public:
    uint32_t word = 0;
    PString text;
    std::vector<wpstring> names;
    std::vector<InstanceID> ids;

    bool Serialize(PackCursor& cursor) override { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("word", Always, &NameIdListRecord::word);
        each("text", Always, &NameIdListRecord::text);
        each("names", Always, &NameIdListRecord::names);
        each("ids", Always, &NameIdListRecord::ids);
    }
};
