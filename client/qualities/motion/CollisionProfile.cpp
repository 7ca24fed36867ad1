/*
 * Gathers the outcome of a collision: which objects were met or left, and how watched properties
 * compare with those of another. A property built from a watched one starts as ended; Update and
 * ReportAll then move its state, and ReportAll also copies it into the profile's list for others.
 */
#include "client/qualities/motion/CollisionProfile.h"

#include <algorithm>

bool CollideProperty::HasDescriptor() const {
    const auto table = PropertyDescriptorTable::Fetch();
    return table && table->Find(GetName());
}

void CollideProperty::Update(const BaseProperty& other) {
    // Equality is tested first and needs no descriptor. When neither branch applies, the state
    // keeps what an earlier call left there.
    if (property.Equals(other)) {
        state = State::Equal;
    } else if (other.Value().IsSet() && other.GetType() == property.GetType() && HasDescriptor()) {
        state = State::Accepted;
    }
}

bool CollisionProfile::HasContent() const {
    const bool hasProperties = std::ranges::any_of(properties, [](const auto& list) { return !list.empty(); });
    return !reports.empty() || hasProperties || impactState != Part::Unset || bodyState != Part::Unset;
}

void CollisionProfile::AddReport(ObjCollisionProfile report, bool begins) {
    // Overwrites the state in the caller's copy: 1 for begun, 0 for ended.
    report.state = begins;
    reports.push_back(report);
}

const ObjCollisionProfile* CollisionProfile::FindReport(InstanceID object) const {
    const auto found = std::ranges::find(reports, object, &ObjCollisionProfile::object);
    // Points into the vector, so a later AddReport may leave it dangling. With duplicates, the
    // first is found.
    return found == reports.end() ? nullptr : &*found;
}

bool CollisionProfile::GetImpact(Vector& normal, float& speed) const {
    if (impactState != Part::Value && impactState != Part::OtherValue) return false;
    normal = impactNormal;
    speed = impactSpeed;
    return true;
}

bool CollisionProfile::GetBody(std::array<float, 4>& values) const {
    if (bodyState != Part::Value && bodyState != Part::OtherValue) return false;
    values = body;
    return true;
}

void WatchedPropertySet::ReportAll(CollisionProfile& profile, bool begins) {
    for (CollideProperty& each : properties) {
        if (!each.HasDescriptor()) continue;
        each.state = begins ? CollideProperty::State::Begun : CollideProperty::State::Ended;
        profile.properties[CollisionProfile::Others].push_back(each);
    }
}
