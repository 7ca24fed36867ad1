/*
 * Keeps a figure for each thing of the land that has a movement and a body, as long as its home is
 * there. Update drops those whose home has gone, makes those that are new, and lets whoever is not
 * yet in the world try to enter it. It moves nobody: that happens when a figure is drawn or throws
 * its shadow, whichever comes first at a given game time.
 */
#include "client/scene/body/StandingFigures.h"

#include <algorithm>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/body/SetupObject.h"
#include "core/GameClock.h"
#include "core/ids/Properties.h"

class StandingFigures::Figure final : public SetupObject {
public:
    // Null when his body cannot be had.
    static std::unique_ptr<Figure> Create(uint32_t home, const EntityDesc& desc, RefHandle<AnimData> movement,
                                          VisualObjectCache& bodies) {
        std::unique_ptr<Figure> figure(new Figure(home, desc.frame, std::move(movement)));
        VisualObjectCache still;  // he stays where he is, however his description would have him move
        still.surroundings = bodies.surroundings;
        // Without a maker of controllers, SetMotionSystem gives the body no motion system.
        still.surroundings.makeController = nullptr;
        if (!figure->Load(SourceOf(desc), desc.scale, &still, &figure->stance)) return nullptr;
        figure->SetDynamic(true);
        return figure;
    }
    // `stance` goes before the base class, which holds the body, so the body has to forget it
    // here.
    ~Figure() override { Disown(); }

    uint32_t Home() const { return home; }

    // Whatever became of the ground, he stands on it.
    void Stand() {
        Position there(home, place);
        // Tried again each frame until his cell is there. `there` is a copy, so the adjustment
        // starts from his own place every time.
        if (IsInWorld() || (Homes::IsBlock(home) && !there.AdjustToOutside())) return;
        if (CellBase* const cell = GetCell(there.cellId)) EnterWorld(*cell, there.frame);
    }

    void AddShadow(RenderFrame& frame) override {
        Move();
        SetupObject::AddShadow(frame);
    }
    void UpdateInScene(RenderFrame& frame, float fade) override {
        Move();
        SetupObject::UpdateInScene(frame, fade);
    }

private:
    // For movements that heed how somebody stands.
    struct Stance final : IBodyOwner {
        explicit Stance(const Figure& of) : figure(of) {}
        const Position& GetPosition() const override { return figure.GetPosition(); }
        bool HasContact() const override { return true; }
        Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }

        const Figure& figure;
    };

    Figure(uint32_t newHome, const Frame& newPlace, RefHandle<AnimData> newMovement)
        : home(newHome), place(newPlace), movement(std::move(newMovement)) {
        // Only the fraction is kept, below zero too: x 12.25 and y -20.5 give -8.25, less -9 is
        // 0.75.
        phase = place.origin.x + place.origin.y;  // neighbours do not breathe together
        phase -= std::floor(phase);
    }

    // Once a frame, to where he would be now. Who has a table of behaviour knows himself what to do. From so far away nobody
    // sees it.
    void Move() {
        constexpr float SeenFrom = 50;  // sizes away
        const double now = GameClock::GameTime();
        // The first call goes through from any distance, so that he has a pose. Later, with a
        // reach of 2, he rests beyond 100. `moved` stays as it was meanwhile, so when somebody
        // comes near, the whole time is made up at once.
        if (moved == now || (moved >= 0 && GetViewDistance() > SeenFrom * GetReach())) return;
        const auto seconds = static_cast<float>(moved < 0 ? 0 : now - moved);
        moved = now;
        if (Body().GetSequencer() && Body().GetSequencer()->Table()) return Body().Animate(seconds, true);
        Body().MakeParameterTable();
        Body().UpdateParameters(seconds);
        const float duration = movement->GetDuration({Body(), 1, 0, true});
        // The phase is a part of the whole movement: at 0.9, 3 seconds of a movement of 6 give
        // 1.4, which goes on at 0.4. Without a duration it stays where it is.
        if (duration > 0) phase += seconds / duration;
        phase -= std::floor(phase);
        const PlayedAnimation playing[] = {{*movement, 1, phase}};
        Body().PlayPose(playing);
    }

    const uint32_t home;
    const Frame place;
    const RefHandle<AnimData> movement;
    Stance stance{*this};
    float phase;
    double moved = -1;
};

StandingFigures::StandingFigures(VisualObjectCache& withBodies) : bodies(withBodies) {}
// Stands here because the header knows Figure only by name, and destroying the list needs all of
// it.
StandingFigures::~StandingFigures() = default;

void StandingFigures::Clear() {
    // Both go together, or `homes` would remember places whose figures are gone.
    figures.clear();
    homes.Clear();
}

void StandingFigures::Update(const LandscapeGrid& land) {
    // Erasing destroys the figure, which disowns its body and then leaves its cell.
    std::erase_if(figures, [&land](const auto& each) { return !Homes::IsThere(land, each->Home()); });
    homes.Update(land, [this](uint32_t home, const EntityDesc& entity) {
        DataIDValue id{};
        auto movement = entity.GetProperty(property::Movement, id) ? FetchData<AnimData>(static_cast<DataID>(id))
                                                                   : RefHandle<AnimData>();
        // Move uses the movement without asking whether there is one, so nobody is made without
        // it.
        if (!movement) return;
        if (auto figure = Figure::Create(home, entity, std::move(movement), bodies))
            figures.push_back(std::move(figure));
    });
    for (const auto& each : figures)
        each->Stand();
}
