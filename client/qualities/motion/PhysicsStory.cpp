/*
 * Packs and unpacks a story with its hooks: first a word of presence bits, then the members that
 * it announces. One Serialize serves both ways. Writing finds the bits by holding the object
 * against a default-made one; reading resets the object first, so that members without a bit keep
 * their defaults.
 */
#include "client/qualities/motion/PhysicsStory.h"

#include <algorithm>

static const StoryHookData absentHook;
static const PhysicsStory absentStory;

bool StoryHookData::Serialize(PackCursor& cursor) {
    // The bits of the members begin at 0x20, so the low four are free for the kind. A kind above
    // 15 is cut: 18 would go out as 2.
    constexpr uint32_t Kinds = 0xF;  // stand where other records have bits
    uint32_t present = 0;
    if (cursor.IsUnPacking()) {
        *this = StoryHookData();
    } else {
        present = static_cast<uint32_t>(PresentBits(*this, absentHook)) | (kind & Kinds);
    }
    if (!PackUInt32(cursor, present)) return false;
    if (cursor.IsUnPacking()) kind = present & Kinds;
    return PackMembers(cursor, *this, present);
}

uint32_t PhysicsStory::FirstValueA() const {
    const auto found = std::ranges::find_if(hooks, [](const StoryHookData& hook) { return hook.valueA != 0; });
    return found == hooks.end() ? 0 : found->valueA;
}

bool PhysicsStory::Serialize(PackCursor& cursor) {
    constexpr uint32_t HidesId = 0x20;
    uint32_t present = 0;
    if (cursor.IsUnPacking()) {
        *this = PhysicsStory();
    } else {
        present = static_cast<uint32_t>(PresentBits(*this, absentStory)) | (hidesId ? HidesId : 0);
    }
    if (!PackUInt32(cursor, present) || !PackMembers(cursor, *this, present)) return false;
    hidesId = present & HidesId;

    auto count = static_cast<uint32_t>(hooks.size());
    if (!PackCount(cursor, count, sizeof(uint32_t))) return false;
    if (!cursor.IsUnPacking()) {
        // Taken by value, since a multiset hands out its elements as const and Serialize is not
        // const.
        return std::ranges::all_of(hooks, [&](StoryHookData hook) { return hook.Serialize(cursor); });
    }
    for (; count > 0; count--) {
        StoryHookData hook;
        if (!hook.Serialize(cursor)) return false;
        // The hint at the end is cheap for hooks that come in order, and puts one behind others of
        // its order.
        hooks.insert(hooks.end(), hook);
    }
    return true;
}
