/*
 * Picks the object that a selection key should move to. FindTarget looks up the key's row in
 * Choices, which says what kinds of object count, and derives from the action number whether to go
 * back, on, or to the nearest. Surroundings then measures each candidate from the player's place,
 * and one pass over the known objects finds the neighbour in order of distance. Nothing is kept
 * between calls: the place in the cycle is measured anew from whatever is selected at the time.
 * The result is only handed back through target; selecting it is left to the caller.
 */
#include "client/gameui/play/TargetCycle.h"

#include <cmath>
#include <optional>
#include <tuple>

#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SocialCalls.h"
#include "client/glue/calls/SystemCalls.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/world/WorldObject.h"
#include "core/ids/Actions.h"
#include "core/ids/BoolProperties.h"
#include "core/ids/IntProperties.h"
#include "core/ids/OtherProperties.h"

namespace {

// The order must match that of the three consecutive actions of each Choices row, since FindTarget
// casts the difference of the action numbers to this type.
enum class Way : uint8_t { Previous, Next, Nearest };

// Bits of an object's kind.
constexpr uint32_t Thing = 0x81, Building = 0x103, Person = 0x1F, Being = 0x4F;
// All the bits must be there, because the kinds overlap. Thing and Building share bit 0x1, so a
// kind of 0x101 is no Building: 0x101 & 0x103 gives 0x101, not 0x103.
constexpr bool Has(uint32_t kind, uint32_t bits) {
    return (kind & bits) == bits;
}
constexpr bool IsThing(uint32_t kind) {
    return Has(kind, Thing) || Has(kind, Building);
}

bool IsFellow(const WeenieObject& player, InstanceID object) {
    return weenie_call::IsFellow(&player, object);
}
InstanceID OwnerOf(const WeenieObject& object) {
    return object.GetIID(other_property::Owner, InstanceID::Null);
}

// Whoever belongs to a friend is none to fight.
bool IsFoe(const WeenieObject& player, const WeenieObject& object) {
    // Fellows are left out even if an attack on them would be allowed.
    if (!weenie_call::MayAttack(&player, object.GetID()) || IsFellow(player, object.GetID())) return false;
    const InstanceID owner = OwnerOf(object);
    return owner == InstanceID::Null || (owner != player.GetID() && !IsFellow(player, owner));
}

struct Choice {
    uint32_t firstAction;  // to the previous one; then come those to the next and to the nearest one
    bool (*isMeant)(uint32_t kind);
    // Null means that the kind alone decides. It is asked last, after the kind and the range.
    bool (*isWanted)(const WeenieObject& player, const WeenieObject& object) = nullptr;
};
// Things go first: a kind of 0x9F has all the bits of Thing and of Person, and counts as a thing.
constexpr bool IsPerson(uint32_t kind) {
    return !IsThing(kind) && Has(kind, Person);
}
// Person goes before Being. A kind of 0x5F holds the bits of both and is a person, so that nobody
// turns up under both keys.
constexpr bool IsOther(uint32_t kind) {
    return !IsThing(kind) && !Has(kind, Person) && Has(kind, Being);
}
constexpr bool IsBeing(uint32_t kind) {
    return IsPerson(kind) || IsOther(kind);
}
// The ranges of three must not overlap. The search in FindTarget runs to the end, so that of two
// rows that fit the later one would win.
constexpr Choice Choices[] = {
    {action::SELECT_PREVIOUS_BEING, IsOther},
    {action::SELECT_PREVIOUS_THING, IsThing},
    {action::SELECT_PREVIOUS_PLAYER, IsPerson},
    {action::SELECT_PREVIOUS_ENEMY, IsBeing, IsFoe},
    {action::SELECT_PREVIOUS_FELLOW, IsPerson,
     [](const WeenieObject& player, const WeenieObject& object) { return IsFellow(player, object.GetID()); }},
    {action::SELECT_PREVIOUS_PET, IsOther,
     [](const WeenieObject& player, const WeenieObject& object) { return OwnerOf(object) == player.GetID(); }},
};

// How far somebody is; of two who are equally far, the smaller id comes first.
using Place = std::tuple<float, InstanceID>;

class Surroundings {
public:
    explicit Surroundings(const WeenieObject& who) : player(who) {
        float indoors = 0, outdoors = 0;
        system_call::RadarRanges(ScriptHost::Machine(), indoors, outdoors);
        const WorldObject* const body = player.GetWorldObject();
        // Without a body the place stays null, PlaceOf then has nothing for anybody, and
        // FindTarget answers false.
        if (!body) return;
        place = &body->GetWorldPosition();
        // The player's own cell decides, not that of the object.
        range = LandDefs::IsOutdoor(place->cellId) ? outdoors : indoors;
    }

    // Nothing for those who are out of sight.
    std::optional<Place> PlaceOf(const WeenieObject& object) const {
        constexpr float HeightCounts = 1.2f;
        const WorldObject* const body = object.GetWorldObject();
        if (!place || !body || !body->IsInWorld()) return {};
        const Vector away = place->GetOffset(body->GetWorldPosition());
        // Only the level distance counts for the range; height counts for the order alone.
        // Somebody 3 away and 5 above ranks at 3 + 1.2 * 5 = 9, behind one who is 8 away on the
        // same level, yet he is in sight with a range of 4.
        if (away.HorizontalLengthSquared() > range * range) return {};
        return Place{away.HorizontalLength() + HeightCounts * std::fabs(away.z), object.GetID()};
    }

private:
    const WeenieObject& player;
    const Position* place = nullptr;
    float range = 0;
};

}  // namespace

// When the answer is false, target keeps the value it had.
bool FindTarget(uint32_t action, const WeenieObject& player, InstanceID& target) {
    const Choice* choice = nullptr;
    for (const Choice& each : Choices) {
        if (action >= each.firstAction && action <= each.firstAction + 2) choice = &each;
    }
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (!choice || !objects) return false;
    const auto way = static_cast<Way>(action - choice->firstAction);
    const Surroundings around(player);

    const WeenieObject* const selected = objects->GetWeenieObject(weenie_call::Selected(&player));
    // Empty when nobody is selected, when he is out of range, or when the nearest is wanted; then
    // the first in order is the answer. The selected one need not be of the wanted kind: the
    // search goes on from his distance all the same.
    const std::optional<Place> from =
        selected && way != Way::Nearest ? around.PlaceOf(*selected) : std::optional<Place>();
    // The next one beyond him, and the one at the other end, with whom it begins anew.
    std::optional<Place> beyond, first;
    // Going back is going on in the reversed order. With A at 2, B at 5 and C at 9, Next leads
    // from B to C and from C around to A; Previous leads from A to C, and to C as well when nobody
    // is selected.
    const auto comesBefore = [way](const Place& a, const Place& b) { return way == Way::Previous ? b < a : a < b; };
    objects->ForEachEntry([&](const ObjectEntry& entry) {
        const WeenieObject* const object = entry.GetWeenie();
        // The selected one is skipped only when the search starts from him. For the nearest he
        // takes part, so that pressing that key again keeps him.
        if (!object || object == &player || (from && object == selected)) return;
        const auto kind = static_cast<uint32_t>(object->GetInt(int_property::Kind));
        if (!object->GetBool(bool_property::CanBePicked) || !choice->isMeant(kind)) return;
        const std::optional<Place> place = around.PlaceOf(*object);
        if (!place || (choice->isWanted && !choice->isWanted(player, *object))) return;
        if (!first || comesBefore(*place, *first)) first = place;
        // Strict comparison suffices since the id is part of a Place: two at the same distance
        // still differ, and neither is passed over.
        if (from && comesBefore(*from, *place) && (!beyond || comesBefore(*place, *beyond))) beyond = place;
    });
    const std::optional<Place>& found = beyond ? beyond : first;
    if (found) target = std::get<InstanceID>(*found);
    return found.has_value();
}
