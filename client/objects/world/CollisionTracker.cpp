/*
 * Keeps tables of what an object has met and turns them into profiles of what began, changed or
 * ended. A step runs BeginStep, then the contacts and the ground, then EndStep; ProduceProfile
 * later compares this with what was told before and drops what has not been met for long enough.
 * Contacts go by id, while things with properties go by number, and the same number keys the push
 * that they give. Two trackers are tied together: the one that drops a contact marks it in the
 * other, whose next profile lets go of it too.
 */
#include "client/objects/world/CollisionTracker.h"

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/objects/world/WorldObject.h"
#include "client/physics/PMatDesc.h"
#include "core/GameClock.h"
#include "core/ids/Properties.h"

namespace {

constexpr double Patience = 1;  // seconds

// In the lists of grounds, and of the object's own properties. In those of what it touches, 1 begins and 0 ends.
constexpr auto IsNew = CollideProperty::State{0};
constexpr auto IsGone = CollideProperty::State{1};

bool IsEqual(const CollideProperty& property) {
    return property.state == CollideProperty::State::Equal;
}

void DropGone(std::vector<CollideProperty>& properties) {
    std::erase_if(properties, [](const CollideProperty& each) { return each.state == IsGone; });
}

void SetAll(std::vector<CollideProperty>& properties, CollideProperty::State state) {
    for (CollideProperty& each : properties)
        each.state = state;
}

// Of one walk, in the table's order; the walk may change the table.
template <class Table>
auto KeysOf(const Table& table) {
    // Copies the keys alone, so that an entry may be erased while the walk goes on. The walks use
    // what Find returns without a test, so nothing may erase a key that is still to come.
    std::vector<decltype(table.begin()->key)> keys;
    for (const auto& entry : table)
        keys.push_back(entry.key);
    return keys;
}

}  // namespace

CollisionTracker::CollisionTracker(WorldObject& object) : owner(object) {
    parameters.AddFlags(CollisionParameters::OwnTypes);
    (void)parameters.SetPhysicsBit(CollisionParameters::PassedTypes, property::LetsAllThrough, true);
    (void)parameters.SetPhysicsBit(CollisionParameters::PhysicsTypesB, property::LetsAllThrough, true);
    // Kept apart, since passedTypes also gathers kinds from each step, while these stay until
    // others are told.
    baseKinds = parameters.passedTypes;
}

// --- whom it passes through -----------------------------------------------------------------------------------------

void CollisionTracker::SetParameters(const CollisionParameters& told) {
    if (told.flags & CollisionParameters::OwnTypes) owner.SetEtherealMask(told.ownTypes);
    // A part is taken, and its flag set, only when told carries that flag; parts set earlier stay
    // as they are.
    const auto take = [&](CollisionParameters::Part part, auto member) {
        if (!(told.flags & part)) return;
        parameters.*member = told.*member;
        parameters.AddFlags(part);
    };
    if (told.flags & CollisionParameters::PassedTypes) baseKinds = told.passedTypes;
    take(CollisionParameters::PassedTypes, &CollisionParameters::passedTypes);
    take(CollisionParameters::PhysicsTypesB, &CollisionParameters::physicsTypesB);
    take(CollisionParameters::WeenieTypesA, &CollisionParameters::weenieTypesA);
    take(CollisionParameters::PassedNames, &CollisionParameters::passedNames);
    // Speeds have no flag. A zero means not told, so this way cannot set a speed back to 0;
    // SetOwnSpeeds can.
    if (told.speedAhead != 0) parameters.speedAhead = told.speedAhead;
    if (told.speedUp != 0) parameters.speedUp = told.speedUp;
    parameters.passedTypes.mask.bits |= baseKinds.mask.bits;
    parameters.AddFlags(CollisionParameters::PassedTypes);

    // Nobody is caught in whom he stands in.
    for (auto& [id, contact] : contacts) {
        WorldObject* const other = owner.FindOther(id);
        if (!other) continue;
        bool isListed;
        const bool isOpen = owner.ArePairBlocked(*other, isListed);
        // Only the change from let through to blocked needs help. The two then pass each other by
        // name, until ReportContacts drops the contact and strikes the name off the list.
        const bool wasOpen = std::exchange(contact.report.isLetThrough, isOpen);
        if (isOpen || !wasOpen) continue;
        AddObject(id);
        other->PassThrough(owner.GetID());
    }
}

void CollisionTracker::FillParameters(CollisionParameters& out) const {
    out.ownTypes = owner.GetEthereal();
    out.physicsTypesB = parameters.physicsTypesB;
    out.passedTypes = baseKinds;
    out.AddFlags(CollisionParameters::OwnTypes | CollisionParameters::PhysicsTypesB | CollisionParameters::PassedTypes);
}

// --- what a step has met --------------------------------------------------------------------------------------------

void CollisionTracker::BeginStep() {
    // Starts from the permanent kinds, so what the last step added is lost unless it is met again.
    // With base bits 1 and a thing of bits 4 let through, this step ends with 5, and a later one
    // without that thing ends with 1.
    stepKinds = baseKinds;
    stepTime = GameClock::GameTime();
}

void CollisionTracker::EndStep() {
    // The kinds gathered in this step take effect only now; until here the parameters still hold
    // those from before.
    parameters.passedTypes = stepKinds;
    parameters.AddFlags(CollisionParameters::PassedTypes);
}

void CollisionTracker::RecordContact(WorldObject& other) {
    const InstanceID id = other.GetID();
    bool isListed;
    if (id == InstanceID::Null) {
        // What has no id cannot be listed by name or kept as a contact, so its kinds are let
        // through instead, until the next step.
        if (owner.ArePairBlocked(other, isListed)) stepKinds.mask.bits |= other.GetEthereal().mask.bits;
    } else if (ContactRecord* const contact = contacts.Find(id)) {
        const bool isQuiet = other.HasFlag08();
        // A contact that is not active yet needs no mark, because its first report goes by isQuiet
        // as it then stands.
        if (contact->isQuiet != isQuiet && contact->isActive) contact->isChanged = true;
        contact->isQuiet = isQuiet;
        contact->isForced = false;  // they meet again
        contact->lastSeen = GameClock::GameTime();
    } else {
        ContactRecord made;
        made.lastSeen = GameClock::GameTime();
        made.report.object = id;
        made.report.isLetThrough = other.ArePairBlocked(owner, isListed);
        made.isQuiet = other.HasFlag08();
        contacts.Insert(id, made);
    }
    // Done for things without an id as well, since the watched table goes by number.
    Watch(other);
}

void CollisionTracker::SetEnvironmentContact(const Vector& normal, const Vector& velocity) {
    // Only the vertical part counts. With a speedUp of 5, a fall at 5 is passed over; one at 12
    // gives 12 on level ground, where normal.z is 1, and 6 on a slope where it is 0.5.
    if (std::fabs(velocity.z) <= std::max(Tolerance, parameters.speedUp)) return;
    hasMetEnvironment = true;
    environmentNormal = normal;
    environmentSpeed = -(normal.z * velocity.z);
}

void CollisionTracker::SetGround(const Plane* newGround, DataID groundMaterial, DataID waterMaterial) {
    // Without a plane the old numbers stay in ground, so hasGround has to be asked first. The
    // materials are merely noted here; ReportMaterial loads them when a profile is made.
    hasGround = newGround != nullptr;
    if (newGround) ground = {newGround->normal.x, newGround->normal.y, newGround->normal.z, newGround->d};
    floor.current = groundMaterial;
    water.current = waterMaterial;
}

// --- what others do to it -------------------------------------------------------------------------------------------

void CollisionTracker::Watch(WorldObject& other) {
    const PropertyCollection* const told = other.GetGroupProperties();
    if (!told) return;
    // The properties are read at the first meeting only. While the set is kept, another meeting
    // just renews the time and takes back a forced end; changes in the other's properties are not
    // picked up.
    if (WatchedPropertySet* const known = watched.Find(other.GetNumber())) {
        known->isForced = false;
        known->lastSeen = GameClock::GameTime();
        return;
    }
    WatchedPropertySet set;
    set.number = other.GetNumber();
    set.object = other.GetID();
    set.lastSeen = GameClock::GameTime();
    for (const PropertyGroup& group : told->Groups()) {
        for (const BaseProperty& property : group.properties) {
            const CollideProperty made(lastNumber + 1, property);
            // The number counts as used only once a property is kept, so skipped ones leave no
            // gaps.
            if (!made.HasDescriptor()) continue;
            set.Add(made);
            lastNumber++;
        }
    }
    // Has to come before the set is moved into the table.
    AddInfluence(other, set);
    watched.Insert(set.number, std::move(set));
}

void CollisionTracker::AddInfluence(const WorldObject& other, const WatchedPropertySet& set) {
    // Those of a kind of movement stand at twice its number (motion_state).
    constexpr struct {
        uint32_t property;
        size_t vector;
        bool lifts = false, counts = true;
    } Rows[] = {
        {property::LiftSpeed, 0, true},
        {property::LiftAcceleration, 1, true},
        {property::PushSpeed, 0},
        {property::PushAcceleration, 1},
        {property::PushOnGroundSpeed, 2},
        {property::PushOnGroundAcceleration, 3},
        {property::PushInAirSpeed, 4},
        {property::PushInAirAcceleration, 5},
        {property::PushInDeepWaterSpeed, 6, false, false},  // alone it is nothing
        {property::PushInDeepWaterAcceleration, 7},
        {property::PushInShallowsSpeed, 8},
        {property::PushInShallowsAcceleration, 9},
    };
    Influence influence;
    bool isLocal = false, counts = false;
    for (const CollideProperty& each : set.properties) {
        const BasePropertyValue& value = each.property.Value();
        if (each.GetName() == property::PushesInOwnAxes) (void)value.Get(isLocal);
        const auto* const row = std::ranges::find(Rows, each.GetName(), [](const auto& one) { return one.property; });
        Vector push;
        // Unknown names, values that are not vectors, and pushes that are near zero or not finite
        // are passed over. A single infinite one would spoil the sum of all influences.
        if (row == std::end(Rows) || !value.Get(push) || !push.IsFinite() || push.IsNearZero()) continue;
        // Turned into global axes once, at the first meeting: if the other turns later, its push
        // keeps the old direction. Properties that share a row add up.
        influence.vectors[row->vector] += isLocal ? other.GetPosition().LocalToGlobalVec(push) : push;
        influence.lifts |= row->lifts;
        counts |= row->counts;
    }
    // A thing that has nothing but PushInDeepWaterSpeed gets no entry, and so does not make
    // IsPushed true.
    if (counts) influences.Insert(set.number, influence);
}

CollisionTracker::Push CollisionTracker::SumInfluences(uint32_t mode) const {
    Push sum;
    // A mode outside the range gets 0, which leaves just the general pair at 0 and 1. Low bits of
    // 3 give 6, so that vectors 6 and 7 are added to it.
    const size_t pair = mode >= motion_state::Ground && mode <= motion_state::Wading ? 2 * (mode & 7) : 0;
    for (const auto& [number, each] : influences) {
        if (each.lifts) sum = {true, each.vectors[0], each.vectors[1]};
        sum.velocity += each.vectors[0];
        sum.acceleration += each.vectors[1];
        if (pair == 0) continue;
        sum.velocity += each.vectors[pair];
        sum.acceleration += each.vectors[pair + 1];
    }
    return sum;
}

// --- what came of that ----------------------------------------------------------------------------------------------

// Who stands still takes no steps, and touches what he touched when he came.
bool CollisionTracker::IsOver(double lastSeen) const {
    // Both conditions must hold. Last seen at 10.0 with the latest step at 10.5, a contact is kept
    // at 11.0 and over at 11.1. Had no step begun after 10.0, time alone would not end it.
    return lastSeen < stepTime && GameClock::GameTime() - lastSeen > Patience;
}

bool CollisionTracker::ProduceProfile(CollisionProfile& out, bool ends, bool forgets) {
    isSettled = true;
    ReportContacts(out, ends, forgets);
    ReportWatched(out, ends, forgets);
    if (owner.HasFlag04()) {
        if (forgets) {
            for (const auto each : {CollisionProfile::Water, CollisionProfile::Floor}) {
                Material& material = each == CollisionProfile::Water ? water : floor;
                if (material.loaded) ReportAllAsGone(material.properties, out.properties[each]);
                // With loaded at 0, the next profile that tells of the ground reads the material
                // again and reports its properties as new.
                material.loaded = 0;
            }
            ReportAllAsGone(ownProperties, out.properties[CollisionProfile::Self]);
            hasOwnChanged = false;
        } else {
            ReportGround(out);
        }
    }
    // An impact is told in one profile at most. It is cleared even when the owner lacks the flag
    // and nobody heard of it.
    hasMetEnvironment = false;
    environmentNormal = {};
    environmentSpeed = 0;
    return out.HasContent();
}

// Whoever decides hears only of those who want to be noticed (object_flag::Quiet is off).
void CollisionTracker::ReportContacts(CollisionProfile& out, bool ends, bool forgets) {
    for (const InstanceID id : KeysOf(contacts)) {
        ContactRecord& contact = *contacts.Find(id);
        const bool goes = IsOver(contact.lastSeen) || contact.isForced || forgets;
        // With ends alone the contact is told as over but stays in the table as inactive, so a
        // later profile can tell it as begun again.
        if (goes || ends) {
            if (contact.isActive && (!contact.isQuiet || contact.isChanged)) out.AddReport(contact.report, false);
            contact.isActive = false;
            if (!goes) continue;
            // The reference contact is dead after this. The entry goes before the other hears of
            // it, so when the other drops its side and calls back, no contact is left here to end
            // a second time.
            contacts.Erase(id);
            (void)parameters.RemoveObjectFromList(id);
            WorldObject* const other = owner.FindOther(id);
            if (other && other->Contacts()) other->Contacts()->ForgetContact(owner.GetID());
        } else if (contact.isActive || !owner.HasFlag04()) {
            // A contact that has turned quiet is told as ended, and one that is no longer quiet as
            // begun, though the two have touched all along.
            if (contact.isActive && std::exchange(contact.isChanged, 0))
                out.AddReport(contact.report, !contact.isQuiet);
            if (contact.lastSeen < GameClock::GameTime()) isSettled = false;
        } else {
            // A quiet one becomes active untold. RecordContact needs that to notice when it stops
            // being quiet.
            if (!contact.isQuiet) out.AddReport(contact.report, true);
            contact.isActive = true;
        }
    }
}

void CollisionTracker::ReportWatched(CollisionProfile& out, bool ends, bool forgets) {
    for (const uint32_t number : KeysOf(watched)) {
        WatchedPropertySet& set = *watched.Find(number);
        const bool goes = IsOver(set.lastSeen) || set.isForced || forgets;
        if (goes || ends) {
            // Tells the end only of what was told as begun.
            if (std::exchange(set.isActive, 0)) set.ReportAll(out, false);
            if (!goes) continue;
            // The push works from the first meeting, told or not, and ends here together with the
            // set; ends alone leaves it in force.
            influences.Erase(number);
            watched.Erase(number);
        } else if (!set.isActive && owner.HasFlag04()) {
            set.ReportAll(out, true);
            set.isActive = true;
        } else if (set.lastSeen < GameClock::GameTime()) {
            isSettled = false;
        }
    }
}

void CollisionTracker::ReportGround(CollisionProfile& out) {
    if (hasMetEnvironment) {
        out.impactState = CollisionProfile::Part::Value;
        out.impactNormal = environmentNormal;
        out.impactSpeed = environmentSpeed;
    }
    // Both materials come first, because ApplyGroundKey uses the keys that they set.
    ReportMaterial(water, out.properties[CollisionProfile::Water]);
    ReportMaterial(floor, out.properties[CollisionProfile::Floor]);
    ApplyGroundKey();
    if (std::exchange(hasOwnChanged, 0)) {
        Merge(ownProperties, owner.CollectProperties());
        DropGone(ownProperties);
        std::ranges::copy_if(ownProperties, std::back_inserter(out.properties[CollisionProfile::Self]),
                             std::not_fn(IsEqual));
    }
    wasGroundReported = hasGround;
}

// One that cannot be loaded is tried again the next time.
void CollisionTracker::ReportMaterial(Material& material, Properties& out) {
    if (material.current == material.loaded) return;
    if (material.current == 0) {
        ReportAllAsGone(material.properties, out);
        material.key = IMotionController::NoGroundKey;
        material.loaded = 0;
        return;
    }
    const auto told = FetchData<PMatDesc>(material.current);
    if (!told) return;
    Merge(material.properties, told->Properties());
    for (const CollideProperty& each : material.properties) {
        // An equal property is not told again. When the old and the new material share the same
        // GroundKey, material.key is therefore left as it was, which is still right.
        if (IsEqual(each)) continue;
        out.push_back(each);
        if (each.GetName() != property::GroundKey) continue;
        int32_t key = 0;
        const bool isTold = each.state != IsGone && each.property.Value().Get(key);
        material.key = isTold ? static_cast<uint32_t>(key) : IMotionController::NoGroundKey;
    }
    // Only after the loop, which still has to tell the gone ones.
    DropGone(material.properties);
    material.loaded = material.current;
}

void CollisionTracker::ReportAllAsGone(Properties& properties, Properties& out) {
    SetAll(properties, IsGone);
    std::ranges::move(properties, std::back_inserter(out));
    // Moving leaves emptied elements behind, so the list is cleared before the next Merge searches
    // it.
    properties.clear();
}

void CollisionTracker::Merge(Properties& properties, const PropertyCollection& told) {
    // Everything counts as gone until told names it. With A=1, B=2 and D=4 held, and A=1, B=5 and
    // C=3 told, A ends as equal, B as accepted with its new value, C as new, and D stays gone.
    SetAll(properties, IsGone);
    for (const PropertyGroup& group : told.Groups()) {
        for (const BaseProperty& property : group.properties) {
            const auto found = std::ranges::find(properties, property.GetName(), &CollideProperty::GetName);
            if (found == properties.end()) {
                const CollideProperty made(lastNumber + 1, property);
                if (!made.HasDescriptor()) continue;
                properties.push_back(made);
                properties.back().state = IsNew;
                lastNumber++;
            } else if (found->property.Equals(property)) {
                found->state = CollideProperty::State::Equal;
            } else {
                found->property = property;
                found->state = CollideProperty::State::Accepted;
            }
        }
    }
}

// Water counts before what lies under it.
void CollisionTracker::ApplyGroundKey() {
    const uint32_t key = water.key != IMotionController::NoGroundKey ? water.key : floor.key;
    IMotionController* const controller = owner.GetMovementController();
    // Without a controller appliedKey is left alone, so one that appears later still gets the key.
    // An unchanged key is not sent again.
    if (controller && std::exchange(appliedKey, key) != key) controller->SetGroundKey(key);
}

void CollisionTracker::ForgetContact(InstanceID id) {
    // Only marks, because this is called out of the other tracker's walk. The next profile drops
    // the entry, unless a step meets the other again first and takes the mark back.
    if (ContactRecord* const contact = contacts.Find(id)) contact->isForced = true;
    for (auto& [number, set] : watched)
        set.isForced |= set.object == id;
    (void)owner.SetUpdateContacts(true);
}

// --- as bytes -------------------------------------------------------------------------------------------------------

bool CollisionTracker::Serialize(PackCursor& cursor) {
    uint32_t spare = 0;
    std::array<float, 4> lastGround{};
    uint32_t hasWater = water.current != 0, hasFloor = floor.current != 0;
    uint32_t isWaterLoaded = water.loaded != 0, isFloorLoaded = floor.loaded != 0;
    // The order of this list is the layout of the bytes. The local values have no members behind
    // them: spare and lastGround start as zeros, the flags come from the materials, and whatever
    // is read into them is not kept.
    return PackFields(cursor, baseKinds, parameters, stepKinds, contacts, watched, spare, hasMetEnvironment,
                      environmentNormal, environmentSpeed, hasGround, ground, hasWater, water.current, hasFloor,
                      floor.current, wasGroundReported, lastGround, isWaterLoaded, water.loaded, isFloorLoaded,
                      floor.loaded, hasOwnChanged, water.properties, floor.properties, ownProperties, isSettled,
                      water.key, floor.key, appliedKey, influences);
}
