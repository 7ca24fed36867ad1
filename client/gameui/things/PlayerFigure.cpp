/*
 * Stands the player's figure in a viewport and fits an orthographic camera to his height. SetLook
 * builds the figure if none stands yet, so ShowIn may come before his world object exists.
 */
#include "client/gameui/things/PlayerFigure.h"

#include "client/gameui/common/Player.h"
#include "client/objects/world/WorldObject.h"
#include "client/render/frame/UISceneElement.h"
#include "core/ids/IntProperties.h"

void PlayerFigure::ShowIn(UIViewport* itsViewport, View itsView) {
    Hide();
    place = itsViewport;
    view = itsView;
    Build();
}

void PlayerFigure::Build() {
    const WeenieObject* const weenie = PlayerWeenie();
    const WorldObject* const seen = weenie ? weenie->GetWorldObject() : nullptr;
    if (seen && Stand(place, seen->GetDesc())) Fit();
}

// Horns and the like do not count.
void PlayerFigure::Fit() {
    CameraElement* const camera = Camera();
    const WeenieObject* const weenie = PlayerWeenie();
    if (!camera || !weenie) return;
    constexpr int32_t HornedRace = 4;
    const int32_t race = weenie->GetInt(int_property::Race);
    const float height = GetHeight() * (race == HornedRace ? 0.75f : race > 0 ? 0.9f : 1);
    camera->camera.isOrthographic = true;
    // For a counted height of 2, with shown 1.18 and middle 0.5, the camera takes in 2.36 and the
    // figure is lowered by 1.
    camera->camera.orthographicHeight = height * view.shown;
    Frame middle;
    middle.origin.z = -height * view.middle;
    SetFrame(middle);
}

void PlayerFigure::SetLook(const VisualDesc& look) {
    if (!*this) return Build();
    ShownFigure::SetLook(look);
    Fit();
}
