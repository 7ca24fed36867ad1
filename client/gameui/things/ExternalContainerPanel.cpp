/*
 * Shows the contents of a container that has been opened in the world, in a window laid over it on
 * the screen. Every object known is listened to, so that OnContainerToggled hears of an opening
 * wherever it happens; it hands the container to the list, names and shows the window, and PutAt
 * finds its place. The list's container is the shared state: while it is Null the window cannot be
 * shown, and Close sets it back. The buttons pass the player's wishes on to the script.
 */
#include "client/gameui/things/ExternalContainerPanel.h"

#include <algorithm>
#include <cmath>

#include "client/gameui/common/Player.h"
#include "client/gameui/things/PanelNames.h"
#include "client/glue/calls/ItemCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/render/RenderDevice.h"
#include "client/scene/WorldView.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName ContainerField("ExternalContainerField"), ContainerArea("ExternalContainer"),
    ContainerPacks("InventoryField");
constexpr uint32_t ContainerCloseButton = UIName("ExternalContainerCloseButton"), LootButton = UIName("LootAllButton"),
                   MeltButton = UIName("TransmuteAllButton"), ContainerLabel = UIName("ExternalContainerLabel");

}  // namespace

ExternalContainerPanel::ExternalContainerPanel(UIController& parent)
    : UIPanelController(parent), field(FindElement(layout::Popups, ContainerField)) {
    area = field ? field->NeedDescendant(ContainerArea) : nullptr;
    if (!area) return;
    for (const uint32_t button : {ContainerCloseButton, LootButton, MeltButton})
        ListenToElement(button, Released);
    list = std::make_unique<ContainerListPanel>(*this);
    GameEventRegistry::Listen(*this, game_event::ObjectAppeared);
    // The registry tells of objects that appear from now on; those already there have to be gone
    // through once.
    if (ObjectMaintainer* const objects = ObjectMaintainer::Get()) {
        objects->ForEachEntry([this](ObjectEntry& entry) {
            if (WeenieObject* const object = entry.GetWeenie()) ListenTo(*object);
        });
    }
    SetActive(false);
}

ExternalContainerPanel::~ExternalContainerPanel() {
    // The list shows its things in an area of the field, so it has to let go of them before the
    // field is destroyed.
    list.reset();
    DestroyElement(field);
}

void ExternalContainerPanel::SetActive(bool on) {
    // Without a container the window stays hidden, even when it is told to show itself.
    const bool isOpen = list && list->GetContainer() != InstanceID::Null;
    UIPanelController::SetActive(on && isOpen);
    if (field) field->SetVisible(IsShown());
}

void ExternalContainerPanel::ListenTo(WeenieObject& object) {
    object.Events().Register(game_event::ContainerToggled, *this);
    object.Events().Register(game_event::ObjectLeft, *this);
}

void ExternalContainerPanel::OnObjectAppeared(InstanceID object) {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    if (WeenieObject* const there = objects ? objects->GetWeenieObject(object) : nullptr) ListenTo(*there);
}

void ExternalContainerPanel::OnContainerToggled(WeenieObject& source, InstanceID container, bool isOpen) {
    if (!list) return;
    if (!isOpen) {
        // Only the container on show closes the window. If a second one has been opened meanwhile,
        // word that the first has closed changes nothing.
        if (container == list->GetContainer()) Close();
        return;
    }
    (void)list->Init(container, area, 0, 0);
    if (UIElement* const label = field->FindDescendantById(ContainerLabel))
        label->SetText(weenie_call::NameOfAmount(&source, 1));
    // Works only after Init has given the list its container, which SetActive asks for.
    SetActive(true);
    PutAt(source);
}

void ExternalContainerPanel::OnObjectLeft(WeenieObject& source, bool) {
    // Done for every object that leaves, since ListenTo has registered with each and not just with
    // the open one.
    source.Events().UnregisterAll(*this);
    if (list && source.GetID() == list->GetContainer()) Close();
}

void ExternalContainerPanel::Close() {
    list->Reset();
    SetActive(false);
}

// Its middle, as the viewer sees it. False for what is behind him.
bool ExternalContainerPanel::FindOnScreen(const WorldObject& object, platform::Size screen,
                                          platform::Point& place) const {
    if (!GetScreenManager()) return false;
    WorldView& view = GetScreenManager()->GetSceneView();
    const Position& eye = view.GetViewPosition();
    const Position& there = object.GetWorldPosition();
    if (eye.cellId == 0 || there.cellId == 0) return false;
    const BBox box = object.GetScaledBox();
    const Vector seen = eye.LocalToLocal(there, (box.min + box.max) * 0.5f);  // to the right, ahead, and up
    // Half the height in view at the object's distance. With a field of view of 90 degrees and 10
    // ahead it is 10, so on a screen 1000 high one unit takes 50 pixels; 2 to the right and 1 down
    // move the place by 100 and 50.
    const float half = std::tan(view.Camera().FieldOfView() * RadiansPerDegree / 2) * seen.y;
    if (half <= 0) return false;
    const float pixels = static_cast<float>(screen.height) / 2 / half;
    // Close to the eye the offset grows without bound; the clamp keeps it within what an int32_t
    // can hold.
    place.x += static_cast<int32_t>(std::clamp(seen.x * pixels, -10000.0f, 10000.0f));
    place.y -= static_cast<int32_t>(std::clamp(seen.z * pixels, -10000.0f, 10000.0f));
    return true;
}

// Over the container, but beside the player's own packs where there is room: things are dragged between both.
void ExternalContainerPanel::PutAt(const WeenieObject& container) {
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    const platform::Size screen{static_cast<int32_t>(device->GetBackBufferWidth()),
                                static_cast<int32_t>(device->GetBackBufferHeight())};
    // The place to start from: FindOnScreen adds its offset to it, or leaves it alone when it
    // fails, and the window goes to the middle.
    platform::Point middle{screen.width / 2, screen.height / 2};
    if (const WorldObject* const object = container.GetWorldObject()) (void)FindOnScreen(*object, screen, middle);
    const int32_t last = std::max(screen.width - field->GetWidth(), 0);
    const UIElement* const packs = UIManager::Get()->FindElement(ContainerPacks);
    // On a screen 1024 wide a window of 300 has 724 as its last place. Packs that end at 250 push
    // it there at least; packs that end at 800 would leave no room, so it takes 724 and overlaps
    // them. first never exceeds last, as clamp demands.
    const int32_t first = packs ? std::min(packs->GetScreenPlace().x + packs->GetWidth(), last) : 0;
    field->MoveTo(std::clamp(middle.x - field->GetWidth() / 2, first, last),
                  std::clamp(middle.y - field->GetHeight() / 2, 0, std::max(screen.height - field->GetHeight(), 0)));
}

// The server says what has become of his wish.
void ExternalContainerPanel::OnElementMessage(uint32_t elementId, UIElement*, uint32_t, uintptr_t) {
    const WeenieObject* const player = PlayerWeenie();
    const InstanceID container = list->GetContainer();
    if (!IsShown() || !player || container == InstanceID::Null) return;
    if (elementId == LootButton) return void(weenie_call::TakeAll(player, container));
    if (elementId == MeltButton) return void(weenie_call::MeltAll(player, container));
    // Only the close button is left. The window shuts without waiting for an answer; a later word
    // of the closing finds no such container in the list.
    weenie_call::CloseContainer(ObjectMaintainer::Get()->GetWeenieObject(container), player->GetID(), 0);
    Close();
}
