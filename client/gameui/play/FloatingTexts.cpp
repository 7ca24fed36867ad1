/*
 * Keeps short-lived texts that belong to objects in the world. Add makes an element, hidden at
 * first, and notes when it began; Update drops those whose time is over, then places, fades and
 * shows the rest. A text that finds no place in a frame is hidden but goes on ageing, so after
 * Hide it may come back further on its way or not at all.
 */
#include "client/gameui/play/FloatingTexts.h"

#include <bit>

#include "client/gameui/play/OverlayNames.h"
#include "client/gameui/play/OverlayText.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "client/ui/UITexts.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"

template <class Test>
void FloatingTexts::RemoveIf(Test test) {
    // The elements are the panel's, so dropping an entry alone would leave its text behind.
    std::erase_if(texts, [&](const Text& each) {
        if (!test(each)) return false;
        UIElement* element = each.element;
        panel.DestroyElement(element);
        return true;
    });
}

void FloatingTexts::Add(InstanceID object, const DamageTextBlob& told) {
    constexpr float Largest = 4;
    // Update divides by the duration, so zero, less than zero or not a number must be kept out.
    if (!(told.duration > 0)) return;
    UIElement* const element = panel.FindElement(layout::Popups, overlay_name::FloatingText);
    UILayer* const layer = element ? element->GetRootLayer() : nullptr;
    if (!layer) return;
    element->SetVisible(false);
    ShowWords(*element, LiteralText(told.text), told.color);
    // An element of 50 by 20 becomes 75 by 30 with a scale of 1.5, and 200 by 80 with one of 6,
    // which is cut to 4. Zero or less leaves the size as it is.
    const float scale = std::min(told.scale, Largest);
    const auto scaled = [scale](int32_t size) { return static_cast<int32_t>(scale * static_cast<float>(size)); };
    if (scale > 0) {
        const platform::Size size{scaled(element->GetWidth()), scaled(element->GetHeight())};
        layer->SetRect(platform::PixelRect::Of(layer->Area().Corner(), size), true);
    }
    texts.push_back({object, element, GameClock::GameTime(), static_cast<double>(told.duration), {}});
}

void FloatingTexts::Remove(InstanceID object) {
    RemoveIf([object](const Text& each) { return each.object == object; });
}

void FloatingTexts::RemoveAll() {
    RemoveIf([](const Text&) { return true; });
}

void FloatingTexts::Hide() {
    for (const Text& each : texts) {
        if (each.element) ShowAt(*each.element, {});
    }
}

// They are all alike; there are none where the player does not want them.
static int32_t HeightOfNames() {
    const UIElement* const plate = UIManager::Get()->FindElement(overlay_name::NamePlate);
    return plate ? plate->GetHeight() : 0;
}

void FloatingTexts::Update(const ObjectSight& sight, RectStack room, InstanceID selected, int32_t selectionRise) {
    constexpr int32_t Gap = 4;
    const int32_t nameRise = HeightOfNames();
    const double now = GameClock::GameTime();
    // Comes first, since the loop below uses each element untested and needs a share below 1.
    RemoveIf([now](const Text& each) { return !each.element || now - each.start >= each.duration; });
    ObjectMaintainer* const objects = ObjectMaintainer::Get();
    for (Text& each : texts) {
        UILayer* const layer = each.element->GetRootLayer();
        const WorldObject* const object = objects ? objects->FindWorldObject(each.object) : nullptr;
        const auto share = static_cast<float>((now - each.start) / each.duration);
        const platform::Size size = layer->Area().Extent();
        // With a travel of 2, a height of 30, half of the time gone and names 20 high, the rise is
        // 30 + 4 + 20 = 54.
        const int32_t rise = static_cast<int32_t>(static_cast<float>(travel * size.height) * share) + Gap +
                             (each.object == selected ? selectionRise : nameRise);
        platform::PixelRect rect;
        std::optional<platform::Point> place;
        // The order matters: the object is dereferenced only when IsDrawn has accepted it, and a
        // text takes up room only if it could be projected. Older texts stand first and so get
        // their room first.
        if (ObjectSight::IsDrawn(object) && sight.ProjectLabel(*object, each.history, size, rise, rect) &&
            room.Place(rect)) {
            place = rect.Corner();
        }
        layer->SetAlpha(1 - share);
        ShowAt(*each.element, place);
    }
}
