#pragma once

// The account's characters on a ring, one in front and the others behind it. It turns until the chosen one stands in
// front.
//
// Each place is an arm around the ring's middle. The front one keeps 45 degrees free on both sides, and the others
// share the rest; a turn moves every arm to its neighbour's place.

#include "client/render/frame/UIScene.h"
#include "client/scene/body/SceneFigures.h"

class CharacterRing {
public:
    // The scene must live as long.
    explicit CharacterRing(UIScene& inScene) : scene(inScene) {}
    CharacterRing(const CharacterRing&) = delete;
    CharacterRing& operator=(const CharacterRing&) = delete;
    ~CharacterRing() { Clear(); }

    void Clear();
    // On each place a thing to stand on, and nobody yet.
    void Build(uint32_t places, DataID pedestal);
    // In place of who cannot be had, `nobody` stands there.
    void Put(uint32_t place, const VisualDesc& looks, DataID nobody);

    // Less than 0 changes nothing.
    void TurnTo(int32_t place, bool isAtOnce);
    // Once a frame.
    void Update();
    // Whom the last look at a spot of the picture met (UIScene::RequestPick); -1 for nobody.
    int32_t FindPicked() const;

private:
    class Arm;

    uint32_t Count() const { return static_cast<uint32_t>(arms.size()); }
    Frame PlaceFrame(uint32_t place) const;
    void Turn(uint32_t step, double seconds);

    UIScene& scene;
    SceneFigures figures;
    struct Place {
        ModelElement* element;
        Arm* arm;
        InstanceID id;
    };
    std::vector<Place> arms;
    uint32_t front = 0, wanted = 0;  // places
    bool turnsAtOnce = true;
};
