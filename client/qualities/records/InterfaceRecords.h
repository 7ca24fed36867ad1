#pragma once

// Small records that scripts hand to the interface, and the presence service to its listeners.

#include <array>
#include <vector>

#include "client/qualities/appearance/IconDesc.h"
#include "client/qualities/records/RecordMembers.h"
#include "core/InstanceID.h"

// A player, as the presence service knows him.
class BraskenUserStatus : public PackObj {
public:
    enum Presence : uint32_t {
        LoggedIn = 0x1,
        AwayFromKeyboard = 0x2,
        DoNotDisturb = 0x4,
        InGame = 0x8,
        InChat = 0x10
    };

    wpstring name;
    wpstring characterName;  // while he is in the game
    uint32_t presence = 0;

    // False, and nothing changes, when there is none.
    bool GetName(wpstring& out) const { return Get(name, out); }
    bool GetSecondText(wpstring& out) const { return Get(characterName, out); }

    template <class Each>
    static void Members(Each each) {
        each("name", Always, &BraskenUserStatus::name);
        each("character_name", Always, &BraskenUserStatus::characterName);
        each("presence", Always, &BraskenUserStatus::presence);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }

private:
    static bool Get(const wpstring& text, wpstring& out) {
        if (text.IsEmpty()) return false;
        out = text;
        return true;
    }
};

// A node of the tree of skills: a skill, or a way to another tree.
class SkillUINode : public PackObj {
public:
    using IdList = std::vector<uint32_t>;
    static constexpr uint32_t None = 0xFFFFFFFF;
    enum Kind : uint32_t { Skill = 0x40000001, Plus = 0x40000002, Minus = 0x40000003 };

    uint32_t id = 0;
    uint32_t kind = 0;
    StringInfo name;
    StringInfo secondText;
    DataID icon = 0;
    uint32_t row = None;  // in the tree; a node without a place is not seen
    uint32_t column = None;
    IdList children;
    IdList dependents;      // that look different when this one changes
    uint32_t isFixed = 0;   // it cannot be dragged
    uint32_t isSimple = 0;  // it is trained without a question
    uint32_t isPerk = 0;

    // Each id once; the second answers whether it was new.
    void AddChild(uint32_t child) { AddOnce(children, child); }
    bool AddDependent(uint32_t dependent) { return AddOnce(dependents, dependent); }
    void Reset() { *this = SkillUINode(); }

    template <class Each>
    static void Members(Each each) {
        each("id", Always, &SkillUINode::id);
        each("kind", Always, &SkillUINode::kind);
        each("name", Always, &SkillUINode::name);
        each("second_text", Always, &SkillUINode::secondText);
        each("icon", Always, &SkillUINode::icon);
        each("row", Always, &SkillUINode::row);
        each("column", Always, &SkillUINode::column);
        each("children", Always, &SkillUINode::children);
        each("dependents", Always, &SkillUINode::dependents);
        each("is_fixed", Always, &SkillUINode::isFixed);
        each("is_simple", Always, &SkillUINode::isSimple);
        each("is_perk", Always, &SkillUINode::isPerk);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }

private:
    static bool AddOnce(IdList& ids, uint32_t id);
};

// An effect that lies on the player, in the list of effects.
class EffectUINode : public PackObj {
public:
    static constexpr double NoTime = -1;

    uint32_t id = 0;
    uint32_t flags = 0;
    wpstring name;
    wpstring secondText;
    DataID icon = 0;
    double startTime = NoTime;  // game time
    double duration = NoTime;   // in seconds

    void SetFlag1() { flags |= 0x1; }
    void ClearFlag1() { flags &= ~0x1u; }
    void SetFlag2() { flags |= 0x2; }
    // It works in pulses, and its end is shown only when that is near.
    void SetPulsed() { flags |= 0x4; }
    bool IsPulsed() const { return flags & 0x4; }
    void Reset() { *this = EffectUINode(); }

    template <class Each>
    static void Members(Each each) {
        each("id", Always, &EffectUINode::id);
        each("flags", Always, &EffectUINode::flags);
        each("name", Always, &EffectUINode::name);
        each("second_text", Always, &EffectUINode::secondText);
        each("icon", Always, &EffectUINode::icon);
        each("start_time", Always, &EffectUINode::startTime);
        each("duration", Always, &EffectUINode::duration);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

// What lies in a field of the shortcut bar.
class ShortcutInfo : public PackObj {
public:
    uint32_t kind = 0;
    wpstring text;
    InstanceID object = InstanceID::Null;
    uint32_t id = 0;
    uint32_t secondId = 0;

    template <class Each>
    static void Members(Each each) {
        each("kind", Always, &ShortcutInfo::kind);
        each("id", ForKinds(1, 4), &ShortcutInfo::id);
        each("object", ForKinds(2), &ShortcutInfo::object);
        each("text", ForKinds(3), &ShortcutInfo::text);
        each("second_id", ForKinds(6), &ShortcutInfo::secondId);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

// The meters of what the player has selected.
class SelectionInfo : public PackObj {
public:
    static constexpr uint32_t Meters = FirstKind + 1;

    uint32_t kind = 0;
    // What other players have done to it counts for itself.
    uint32_t health = 0, healthLoss = 0, mostHealth = 0;
    uint32_t vigor = 0, vigorLoss = 0, mostVigor = 0;

    bool Equals(const SelectionInfo& other) const {
        return kind == other.kind && health == other.health && healthLoss == other.healthLoss &&
               mostHealth == other.mostHealth && vigor == other.vigor && vigorLoss == other.vigorLoss &&
               mostVigor == other.mostVigor;
    }

    template <class Each>
    static void Members(Each each) {
        each("kind", Always, &SelectionInfo::kind);
        each("health", ForKinds(1), &SelectionInfo::health);
        each("health_loss", ForKinds(1), &SelectionInfo::healthLoss);
        each("most_health", ForKinds(1), &SelectionInfo::mostHealth);
        each("vigor", ForKinds(1), &SelectionInfo::vigor);
        each("vigor_loss", ForKinds(1), &SelectionInfo::vigorLoss);
        each("most_vigor", ForKinds(1), &SelectionInfo::mostVigor);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};

// A text that floats up from an object that was hit.
class DamageTextBlob : public PackObj {
public:
    wpstring text;
    ColorWord color = TintedKey::NoColor;
    float duration = -1;  // seconds; without any, it is not seen
    float scale = 0;      // 0: as large as it is written

    template <class Each>
    static void Members(Each each) {
        each("text", Always, &DamageTextBlob::text);
        each("color", Always, &DamageTextBlob::color);
        each("duration", Always, &DamageTextBlob::duration);
        each("scale", Always, &DamageTextBlob::scale);
    }
    bool Serialize(PackCursor& cursor) override { return PackRecord(cursor, *this); }
};
