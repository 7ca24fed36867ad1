/*
 * Builds the ring from one scene element per place, whose frame lies at the ring's middle while an
 * arm carries pedestal and figure outwards. TurnTo only notes the wanted place; Update then moves
 * the ring on, one place at a time or in a single jump. Build has to come before Put and TurnTo,
 * which ignore places that do not exist.
 */
#include "client/gameui/shell/CharacterRing.h"

#include <algorithm>
#include <utility>

#include "client/ui/UIManager.h"
#include "core/math/Heading.h"

namespace {

constexpr double TurnSeconds = 1.5;
constexpr float Aside = 45;                             // degrees, that stay free beside the front place
constexpr float SmallestRing = 2.2f, PerPlace = 0.32f;  // metres

}  // namespace

// Who stands at its end looks away from the middle.
class CharacterRing::Arm final : public SceneModel {
public:
    Arm(std::unique_ptr<SceneModel> itsPedestal, float itsLength)
        : pedestal(std::move(itsPedestal)), length(itsLength) {}

    void SetFrame(const Frame& middle) override {
        end = middle;
        end.origin = middle.LocalToGlobal({0, length, 0});
        for (SceneModel* const each : {pedestal.get(), character.get()}) {
            if (each) each->SetFrame(end);
        }
    }
    void Animate(double seconds) override {
        if (character) character->Animate(seconds);
    }
    void Draw(RenderFrame& frame) override {
        for (SceneModel* const each : {pedestal.get(), character.get()}) {
            if (each) each->Draw(frame);
        }
    }
    bool Attach(std::unique_ptr<SceneModel> part, uint32_t) override {
        // Replaces whoever stood there; a null part leaves the pedestal empty.
        character = std::move(part);
        if (character) character->SetFrame(end);
        return true;
    }

private:
    const std::unique_ptr<SceneModel> pedestal;
    std::unique_ptr<SceneModel> character;
    const float length;
    Frame end;
};

void CharacterRing::Clear() {
    for (const Place& each : arms)
        scene.RemoveElement(*each.element);
    arms.clear();
    front = wanted = 0;
    turnsAtOnce = true;
}

// The front one stands before the middle, towards the eye in the south.
Frame CharacterRing::PlaceFrame(uint32_t place) const {
    constexpr float South = 180;
    const uint32_t others = Count() - 1;
    // With 5 places the step is 270 / 3 = 90 degrees, and the others stand at 45, 135, 225 and
    // 315. A single other one needs no step and stands at 45.
    const float step = others > 1 ? (360 - 2 * Aside) / static_cast<float>(others - 1) : 0;
    const float turned = place == 0 ? 0 : Aside + static_cast<float>(place - 1) * step;
    Frame frame;
    frame.SetHeading(Heading(South + turned));
    // Must equal the length that Build gives the arms: the middle lies as far north as the front
    // arm reaches south, so the front figure stands at y = 0. Up to 6 places the ring keeps 2.2
    // metres; 20 places give 6.4.
    frame.origin.y = std::max(SmallestRing, static_cast<float>(Count()) * PerPlace);
    return frame;
}

void CharacterRing::Build(uint32_t places, DataID pedestal) {
    Clear();
    SceneInstanceIds& ids = UIManager::Get()->Scenes().Makers().ids;
    const float length = std::max(SmallestRing, static_cast<float>(places) * PerPlace);
    for (uint32_t i = 0; i < places; i++) {
        const InstanceID id = ids.Take();
        auto arm = std::make_unique<Arm>(figures.CreateModel(pedestal, InstanceID::Null), length);
        Arm& made = *arm;
        auto element = std::make_unique<ModelElement>(std::move(arm), id, ids);
        arms.push_back({element.get(), &made, id});
        scene.AddElement(std::move(element));
    }
    // A second pass, since PlaceFrame reckons with Count(), which is right only when all arms are
    // there.
    for (uint32_t i = 0; i < places; i++)
        arms[i].element->SetFrame(PlaceFrame(i));
}

void CharacterRing::Put(uint32_t place, const VisualDesc& looks, DataID nobody) {
    if (place >= Count()) return;
    // The figure bears the id of its place, by which FindPicked gets back to the place.
    std::unique_ptr<SceneModel> figure = figures.CreateModel(looks, arms[place].id);
    if (!figure) figure = figures.CreateModel(nobody, arms[place].id);
    arms[place].arm->Attach(std::move(figure), 0);
}

void CharacterRing::TurnTo(int32_t place, bool isAtOnce) {
    if (place < 0 || static_cast<uint32_t>(place) >= Count()) return;
    wanted = static_cast<uint32_t>(place);
    // Joined with |=, so a later call without isAtOnce does not take back a jump that is still
    // due.
    turnsAtOnce |= isAtOnce;
}

// The shorter way round.
void CharacterRing::Update() {
    if (arms.empty() || front == wanted || arms[0].element->IsMoving()) return;
    if (std::exchange(turnsAtOnce, false)) return Turn(wanted, 0);
    const uint32_t ahead = (wanted + Count() - front) % Count();
    // With 5 places, front 4 and wanted 1, ahead is 2 and 2 * 2 < 5, so it goes forwards over 0.
    // Between exact opposites the way leads across the list's ends: of 4 places, 3 to 1 goes
    // forwards and 1 to 3 backwards, both over 0.
    const bool isForwards = ahead * 2 < Count() || (ahead * 2 == Count() && front > wanted);
    Turn((front + (isForwards ? 1 : Count() - 1)) % Count(), TurnSeconds);
}

void CharacterRing::Turn(uint32_t newFront, double seconds) {
    front = newFront;
    for (uint32_t i = 0; i < Count(); i++)
        arms[i].element->MoveTo(PlaceFrame((i + Count() - front) % Count()), seconds);
}

int32_t CharacterRing::FindPicked() const {
    for (const PickEntry& entry : scene.PickResults()) {
        const auto met = std::ranges::find(arms, InstanceID{entry.id}, &Place::id);
        if (met != arms.end()) return static_cast<int32_t>(met - arms.begin());
    }
    return -1;
}
