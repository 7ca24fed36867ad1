#pragma once

// The name of a game object. Servers give most of them; the top byte tells whose it is. It is ordered, hashed and
// packed as one number of 64 bits.

#include <cstdint>

#include "core/PString.h"

enum class InstanceID : uint64_t { Null = 0 };

enum class InstanceKind {
    Server = 0,
    Render = 1,
    View = 2,
    Local = 3,
    Player = 4,
    Group = 5,
    Kind6 = 6,
};

constexpr InstanceKind ClassifyInstanceId(InstanceID id) {
    const uint64_t top = static_cast<uint64_t>(id) >> 56;
    if (top & 0x80) return InstanceKind::Kind6;
    if (top & 0x40) return InstanceKind::Group;
    if (top & 0x20) return InstanceKind::Player;
    return 0x11 <= top && top <= 0x13 ? static_cast<InstanceKind>(top - 0x10) : InstanceKind::Server;
}
constexpr bool IsInstanceIdKind0or5(InstanceID id) {
    const InstanceKind kind = ClassifyInstanceId(id);
    return kind == InstanceKind::Server || kind == InstanceKind::Group;
}

// The client's own ids: Render, View or Local, and a number up to 0xFFF; a larger one has none.
constexpr InstanceID MakeInstanceId(InstanceKind kind, uint64_t number) {
    return number <= 0xFFF ? static_cast<InstanceID>((0x10 + static_cast<uint64_t>(kind)) << 56 | number)
                           : InstanceID::Null;
}
// A group's id: a word, and of another one the upper half, beside a byte.
constexpr InstanceID MakeGroupInstanceId(uint32_t low, uint32_t byte, uint32_t upper) {
    const uint64_t high = 0x40000000 | (upper >> 16) << 8 | byte;
    return byte <= 0xFF ? static_cast<InstanceID>(high << 32 | low) : InstanceID::Null;
}
// The id that a whole group of an object's kin shares. False for what belongs to none.
constexpr bool ToGroupId(InstanceID id, InstanceID& group) {
    if (id == InstanceID::Null || !IsInstanceIdKind0or5(id)) return false;
    group = static_cast<InstanceID>(static_cast<uint64_t>(id) | 0x400000FF'FFFFFFFF);
    return true;
}

inline uint64_t HashOf(InstanceID id) {
    return static_cast<uint64_t>(id);
}
inline PString ToString(InstanceID id) {
    PString text;
    text.Format("0x%016I64X", id);
    return text;
}
