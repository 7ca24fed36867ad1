/*
 * Keeps one hidden or shown text element for each named object and gives it a place every frame.
 * Add, Remove and Rebuild decide which plates exist; Update decides only where they stand and
 * whether they are seen. Both ranges start at 0, so ReadRanges has to run before names at a
 * distance can appear.
 */
#include "client/gameui/play/NamePlates.h"

#include <algorithm>

#include "client/gameui/common/Player.h"
#include "client/gameui/play/OverlayNames.h"
#include "client/gameui/play/OverlayText.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/SystemCalls.h"
#include "client/objects/world/WorldObject.h"
#include "core/ids/Layouts.h"

void NamePlates::ReadRanges() {
    system_call::RadarRanges(ScriptHost::Machine(), indoorRange, outdoorRange);
}

void NamePlates::Add(const WeenieObject& object) {
    if (std::ranges::find(plates, object.GetID(), &Plate::object) != plates.end()) return;
    RGBAColor color;
    uint32_t kind = 0;
    if (!weenie_call::GetNameColor(&object, color, kind) || kind == radar_mark::None) return;
    UIElement* const element = panel.FindElement(layout::Popups, overlay_name::NamePlate);
    if (!element) return;
    // It stays hidden until Update has found a place for it.
    element->SetVisible(false);
    element->SetInt64Property(overlay_name::ObjectId, static_cast<uint64_t>(object.GetID()));
    ShowWords(*element, GetShownName(object), color);
    plates.push_back({object.GetID(), element, {}});
}

void NamePlates::Destroy(Plate& plate) {
    UIElement* element = plate.element;
    panel.DestroyElement(element);
}

void NamePlates::Remove(InstanceID object) {
    const auto found = std::ranges::find(plates, object, &Plate::object);
    if (found == plates.end()) return;
    Destroy(*found);
    plates.erase(found);
}

void NamePlates::RemoveAll() {
    for (Plate& each : plates)
        Destroy(each);
    plates.clear();
}

void NamePlates::Rebuild() {
    RemoveAll();
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (!objects) return;
    objects->ForEachEntry([this](const ObjectEntry& each) {
        if (each.GetWeenie()) Add(*each.GetWeenie());
    });
}

void NamePlates::Hide() {
    for (const Plate& each : plates) {
        if (each.element) ShowAt(*each.element, {});
    }
}

// `room` is a copy, so the places that plates take here last for this one pass. Plates are tried
// in the order they were added, and an earlier one gets its place first.
void NamePlates::Update(const ObjectSight& sight, RectStack room, InstanceID selected) {
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const WorldObject* const player = objects ? objects->FindWorldObject(objects->PlayerID()) : nullptr;
    if (!player) return Hide();
    const Position& here = player->GetWorldPosition();
    const float range = LandDefs::IsOutdoor(here.cellId) ? outdoorRange : indoorRange;
    for (Plate& each : plates) {
        if (!each.element) continue;
        // The selected object is treated as if it were missing: IsDrawn refuses null, and the
        // plate is hidden below.
        const WorldObject* const object = each.object == selected ? nullptr : objects->FindWorldObject(each.object);
        platform::PixelRect rect;
        std::optional<platform::Point> place;
        // Distances are compared as squares, so a range of 20 admits up to 400. Place is asked
        // last, so a plate that is not drawn, too far away or off the screen does not ask for
        // room.
        if (ObjectSight::IsDrawn(object) &&
            here.HorizontalDistanceSquared(object->GetWorldPosition()) <= range * range &&
            sight.ProjectLabel(*object, each.history, each.element->Area().Extent(), 0, rect) && room.Place(rect)) {
            place = rect.Corner();
        }
        ShowAt(*each.element, place);
    }
}
