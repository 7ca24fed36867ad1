/*
 * Puts figures for the permitted pairs of race and sex on a stage and lets the player choose one
 * by mouse or arrow keys. Pointing works across frames: a mouse message sets a flag, a frame asks
 * the scene for a pick, and a later frame reads the answer and hands it to Enter. A click or the
 * accept key leads to Choose, which plays a gesture and leaves the screen when that ends. The
 * shapes live in the screen context under race + sex, so they outlast this screen.
 */
#include "client/gameui/shell/AvatarSelectionScreen.h"

#include <algorithm>
#include <utility>

#include "client/data/EnumNames.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIViewport.h"
#include "core/ids/Layouts.h"
#include "core/ids/Motions.h"
#include "core/ids/SceneElements.h"

namespace {

constexpr UIName Viewport("AvatarSelectionViewport"), Top("AvatarSelectionFieldTop"),
    Bottom("AvatarSelectionFieldBottom");
constexpr uint32_t Cancel = UIName("CancelButton"), Description = UIName("RaceDescField"),
                   NoDescription = UIName("stateless"), AvatarMusic = UIName("primSong");

// Some races are for those alone who have a right to them.
constexpr uint32_t RaceOfRight[] = {0x10, 0x8};

// RaceOfRight and raceRights go by the same index, so their order must agree. Race 0x10 is refused
// while raceRights[0] is 0, race 0x8 while raceRights[1] is 0, and a race with neither bit passes.
bool MayBe(uint32_t race, const CharacterSet& account) {
    for (size_t i = 0; i < std::size(RaceOfRight); i++) {
        if (race & RaceOfRight[i] && account.raceRights[i] == 0) return false;
    }
    return true;
}

PString NameOf(uint32_t group, uint32_t value) {
    PString name;
    (void)EnumValueToName(group, value, name);
    return name;
}

}  // namespace

AvatarSelectionScreen::AvatarSelectionScreen(UIScreenManager& screens, CharacterGen& newcomers)
    : UIScreen(screens), rules(newcomers) {
    viewport = dynamic_cast<UIViewport*>(FindElement(layout::ChooseRace, Viewport));
    (void)FindElement(layout::ChooseRace, Top);
    const UIElement* const bottom = FindElement(layout::ChooseRace, Bottom);
    ListenToElement(Viewport, ui_message::MousePressTop);
    for (const uint32_t message : {ui_message::MouseOverTop, ui_message::MouseMoveTop})
        ListenToElement(Viewport, message);
    ListenToElement(Cancel, MouseReleaseOn);
    ListenToMessage(ui_notice::Frame);
    ListenToMessage(ui_notice::ActionPressed);

    LoadNewcomers();
    BuildModels();
    const DataID music = bottom ? bottom->GetDataIdProperty(AvatarMusic) : 0;
    if (music) GetScreenContext()->PlayMusic(music);
}

// The figures go with their scene.
AvatarSelectionScreen::~AvatarSelectionScreen() {
    for (const Model& each : models)
        UIManager::Get()->Scenes().Makers().ids.GiveBack(each.id);
    if (viewport) viewport->UnloadScene();
}

void AvatarSelectionScreen::LoadNewcomers() {
    (void)rules.GetRaces(races);
    (void)rules.GetLooks(looks);
    auto& newcomers = GetScreenContext()->newcomers;
    // Shapes that are already there are kept, so coming back here does not undo what was changed
    // in them. CharacterSelectionScreen empties the map when it opens, and then new ones are made.
    if (!newcomers.empty()) return;
    for (const auto& [race, sexes] : races) {
        for (const uint32_t sex : sexes)
            newcomers.emplace(race + sex, std::make_shared<gmCharGenResult>(rules, race, sex));
    }
}

void AvatarSelectionScreen::BuildModels() {
    scene = viewport ? UIManager::Get()->Scenes().SceneFor(viewport->GetSceneId()) : nullptr;
    auto* const stage = scene ? dynamic_cast<ModelElement*>(scene->FindById(scene_element::Stage)) : nullptr;
    if (!stage || !GetScreenContext()->HasCharacterSet()) return;
    for (const auto& [race, sexes] : races) {
        if (!MayBe(race, GetScreenContext()->GetCharacterSet())) continue;
        for (const uint32_t sex : sexes)
            AddModel(race, sex, stage->Model());
    }
}

// The stage has a place for each, by the names of sex and race.
void AvatarSelectionScreen::AddModel(uint32_t race, uint32_t sex, SceneModel& stage) {
    const auto& newcomers = GetScreenContext()->newcomers;
    const auto found = newcomers.find(race + sex);
    VisualDesc look;
    if (found == newcomers.end() ||
        !found->second->QueryAppearance(rules, found->second->QuerySelectorData(rules), look))
        return;
    const PString raceName = NameOf(enumeration::Races, race), sexName = NameOf(enumeration::Sexes, sex);
    SceneInstanceIds& ids = UIManager::Get()->Scenes().Makers().ids;
    // Until models has the id, each way out must give it back. For those that were placed, the
    // destructor does so.
    const InstanceID id = ids.Take();
    std::unique_ptr<SceneFigure> figure = figures.CreateModel(look, id);
    uint32_t place = 0;
    if (!figure || !EnumNameToValue(enumeration::HoldingPlaces, PString::Concat(sexName, raceName), place))
        return ids.GiveBack(id);
    if (const gmRaceSexInfo* const has = looks.Find(race + sex)) HoldThings(*has, *figure);
    (void)figure->Play(motion::Waits);
    // Taken before the move, since Attach hands the figure over to the stage.
    SceneFigure* const placed = figure.get();
    if (!stage.Attach(std::move(figure), place)) return ids.GiveBack(id);
    // Race first here, sex first in the name of the place above, so the two strings are not
    // interchangeable. The lower-case form names a state of the description field.
    PString description = PString::Concat(raceName, sexName);
    description.ToLower();
    models.push_back({id, placed, race + sex, UIName(description.Text())});
}

void AvatarSelectionScreen::HoldThings(const gmRaceSexInfo& look, SceneFigure& figure) {
    for (const auto& [place, thing] : look.dataIds) {
        if (std::unique_ptr<SceneModel> held = figures.CreateModel(thing, InstanceID::Null))
            (void)figure.Attach(std::move(held), place);
    }
}

void AvatarSelectionScreen::OnElementMessage(uint32_t, UIElement*, uint32_t message, uintptr_t data) {
    if (message == MouseReleaseOn) return Leave(screen_name::Characters);
    if (message != ui_message::MousePressTop) {
        isPicking = true;
    } else if (!ui_action::IsWheel(data)) {
        // A press asks for a look of its own at the mouse's present place, and isClicked makes
        // FindHovered go on to Choose when it reads an answer.
        Look();
        isClicked = true;
    }
}

void AvatarSelectionScreen::Choose() {
    if (!hovered || isChosen) return;
    // Play tells whether the gesture has begun. If so, OnMessage leaves once it has ended; if not,
    // there is nothing to wait for and the screen is left at once.
    isChosen = hovered->figure->Play(motion::Chosen);
    GetScreenContext()->selectedNewcomer = hovered->raceAndSex;
    if (!isChosen) Leave(screen_name::ShapeCharacter);
}

void AvatarSelectionScreen::OnKey(uint32_t action) {
    if (isChosen || models.empty()) return;
    const auto count = static_cast<ptrdiff_t>(models.size());
    // -1 stands for nobody and suits both directions: right gives (-1 + 1) % count = 0, the first,
    // and left gives count - 1, the last. With four models, right from 3 gives 4 % 4 = 0.
    const ptrdiff_t here = hovered ? hovered - models.data() : -1;
    switch (action) {
        case action::RIGHT: return Enter(&models[static_cast<size_t>((here + 1) % count)]);
        case action::LEFT: return Enter(&models[static_cast<size_t>(here > 0 ? here - 1 : count - 1)]);
        case action::ACCEPT: return Choose();
        case action::CANCEL: return Leave(screen_name::Characters);
        default: return;
    }
}

void AvatarSelectionScreen::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::ActionPressed) return OnKey(static_cast<uint32_t>(data));
    if (!isChosen) return FindHovered();
    // isChosen is set only with somebody hovered, and while it is set neither keys nor mouse
    // change hovered, so the pointer holds here.
    if (hovered->figure->IsPlaying(motion::Chosen)) return;
    isChosen = false;
    Leave(screen_name::ShapeCharacter);
}

void AvatarSelectionScreen::FindHovered() {
    if (!scene || scene->IsPicking()) return;
    if (std::exchange(isLooking, false)) {
        for (const PickEntry& each : scene->PickResults()) {
            const auto met = std::ranges::find(models, InstanceID{each.id}, &Model::id);
            if (met == models.end()) continue;
            Enter(&*met);
            break;
        }
        if (std::exchange(isClicked, false)) return Choose();
    }
    if (std::exchange(isPicking, false)) Look();
}

// A picture later it is known who stands there.
void AvatarSelectionScreen::Look() {
    if (!scene) return;
    const platform::Point mouse = UIManager::Get()->GetCursorPlace();
    scene->RequestPick({mouse.x, mouse.y, mouse.x + 1, mouse.y + 1}, 1);
    isLooking = true;
}

// The model must not be null and must point into models, which is filled during construction and
// not changed afterwards; OnKey also counts its position from this pointer. Meeting the same
// figure again returns early, so its gesture does not start over with each look.
void AvatarSelectionScreen::Enter(const Model* model) {
    if (model == hovered) return;
    if (hovered) (void)hovered->figure->Play(motion::Waits);
    hovered = model;
    (void)hovered->figure->Play(motion::Noticed);
    if (viewport) viewport->SetTooltipText(InterfaceText("ID_AvSelect_TT_3DAvatar"));
    UIElement* const field = UIManager::Get()->FindElement(Description);
    if (!field) return;
    field->SetState(NoDescription);
    field->SetState(hovered->description);
}

void AvatarSelectionScreen::Leave(UIName screen) {
    GetScreenManager()->Popups().ShowPopup(*this, InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait);
    GetScreenManager()->RequestScreen(screen);
}
