#pragma once

// The vocabulary of all motions: which there are and how each plays, which parameters animations read, and the state in
// which everybody begins. There is one table for the whole client.

#include <optional>

#include "client/data/DataObject.h"
#include "core/HashTable.h"

struct MotionKind {
    // One that is neither plays on and on, and who asked for it need not wait.
    enum Flag : uint32_t { OneShot = 1, Cyclic = 2, Marked = 4 };

    uint32_t flags = 0;
    uint32_t word = 0;

    bool Is(Flag flag) const { return (flags & flag) != 0; }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, flags, word); }
};

class AnimSystemTable final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::AnimSystemTable;

    // Kinds of parameters.
    static constexpr uint32_t OfClient = 0;  // the client's word counts for the player's own figure

    PackableHashTable<uint32_t, MotionKind> motions{32};
    PackableHashTable<uint32_t, uint32_t> parameters{32};  // their kinds
    PackableHashTable<uint32_t, uint32_t> tableR{32};
    std::vector<uint32_t> words;
    uint32_t defaultElement = 0;
    uint32_t defaultMode = 0;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;
};

// By the client's table. Without it, nothing is known.
std::optional<MotionKind> FindMotion(uint32_t motion);
std::optional<uint32_t> FindParameter(uint32_t id);  // its kind
bool IsClientParameter(uint32_t id);
uint32_t GetSystemDefaultElement();
uint32_t GetSystemDefaultMode();
