#pragma once

// What every action means: how long it lasts, what it does under which modifiers, and what the player calls it. The
// game has one.

#include <map>
#include <utility>

#include "client/data/DataObject.h"

enum class ActionClass : uint32_t {
    None = 0,
    Hold = 0x40000001,      // until its input is let go
    Toggle = 0x40000002,    // until its input is pressed again
    OneFrame = 0x40000003,  // until the next frame has seen it
};

enum class HandlerKind : uint32_t {
    Motion = 0x40000001,
    ObjectAction = 0x40000002,
    Nothing = 0x40000003,
    Camera = 0x40000004,
    Modifier = 0x40000005,  // its parameter is a bit, or several, of the modifier state
    Interface = 0x40000006,
};

struct ActionHandler {
    HandlerKind kind{};
    uint32_t parameter = 0;
    float scale = 0;

    bool Serialize(PackCursor& cursor) { return PackRaw(cursor, *this); }
    bool operator==(const ActionHandler&) const = default;
};

class ActionMap : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ActionMap;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override { Clear(); }

    // None for an action that the map does not hold.
    ActionClass GetActionClass(uint32_t action) const;
    // Exactly for this modifier state; null when there is none.
    const ActionHandler* LookUp(uint32_t action, uint32_t modifierState) const;
    // False when the action has no name for the player. The second name may stay empty.
    bool GetActionNames(uint32_t action, wpstring& first, wpstring& second) const;

    void SetNameTable(DataID stringTable) { nameTable = stringTable; }
    void SetActionClass(uint32_t action, ActionClass actionClass) { classes[action] = actionClass; }
    void SetHandler(uint32_t action, uint32_t modifierState, const ActionHandler& handler) {
        handlers[{action, modifierState}] = handler;
    }
    void SetActionNames(uint32_t action, uint32_t firstToken, uint32_t secondToken) {
        names[action] = {firstToken, secondToken};
    }
    void Clear();

private:
    using StateKey = std::pair<uint32_t, uint32_t>;  // action, modifier state

    DataID nameTable = 0;
    std::map<uint32_t, ActionClass> classes;
    std::map<StateKey, ActionHandler> handlers;
    std::map<uint32_t, std::pair<uint32_t, uint32_t>> names;  // tokens of the string table; the second may be 0
};
