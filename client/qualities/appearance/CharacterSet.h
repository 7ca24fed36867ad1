#pragma once

// The characters of an account, as the server tells them before the player enters the world with one.

#include "client/qualities/appearance/VisualDesc.h"
#include "core/InstanceID.h"

class CharacterEntry : public PackObj {
public:
    InstanceID id = InstanceID::Null;  // null for an empty entry
    wpstring name;
    uint32_t waitsForDeletion = 0;  // until then it can be restored
    VisualDesc visual;

    bool Serialize(PackCursor& cursor) override { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("id", Always, &CharacterEntry::id);
        each("name", Always, &CharacterEntry::name);
        each("waits_for_deletion", Always, &CharacterEntry::waitsForDeletion);
        each("visual", Always, &CharacterEntry::visual);
    }
};

class CharacterSet : public PackObj {
public:
    using Entries = std::vector<CharacterEntry>;

    Entries entries;  // each character once
    Entries moreEntries;
    uint32_t word = 0;
    int32_t slotLimit = 5;  // who lies beyond does not wait for deletion; 0 or less for no limit
    PString account;
    uint32_t usesRoomChat = 0;
    std::array<uint32_t, 2> raceRights{};  // some races are for those alone who have one

    // -1 when there is none.
    int32_t FindEntry(InstanceID id) const;
    bool HasEntry(InstanceID id) const { return FindEntry(id) >= 0; }
    // Null past the end, and for an empty entry.
    const CharacterEntry* GetEntry(uint32_t index) const;
    uint32_t WaitsForDeletion(uint32_t index) const;
    // Before the one at the index, or at the end. False for a character that is here.
    bool InsertEntry(const CharacterEntry& entry, int32_t index = -1);

    bool Serialize(PackCursor& cursor) override { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("entries", Always, &CharacterSet::entries);
        each("more_entries", Always, &CharacterSet::moreEntries);
        each("word", Always, &CharacterSet::word);
        each("slot_limit", Always, &CharacterSet::slotLimit);
        each("account", Always, &CharacterSet::account);
        each("uses_room_chat", Always, &CharacterSet::usesRoomChat);
        each("race_rights", Always, &CharacterSet::raceRights);
    }
};
