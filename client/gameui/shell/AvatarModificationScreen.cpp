/*
 * Lets the player shape a new character's looks and see them on a figure. The rules give the
 * values each feature may have for the race and sex; these fill choices, and a slider's position
 * picks one of them. A change runs from the slider through SetFeature into character, and
 * RefreshModel then dresses the figure anew from it. Pages group the features and set how near the
 * camera stands, and Frame works out the camera from the figure's height. Going on opens a panel
 * that asks for the name, kept in nameQuestion for as long as it is open.
 */
#include "client/gameui/shell/AvatarModificationScreen.h"

#include <algorithm>
#include <cmath>

#include "client/data/EnumNames.h"
#include "client/gameui/shell/NameConfirmationPanel.h"
#include "client/gameui/shell/ShellNames.h"
#include "client/render/frame/UISceneElement.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/elements/UIScrollControls.h"
#include "core/ids/Actions.h"
#include "core/ids/Layouts.h"
#include "core/ids/SceneElements.h"
#include "core/math/Heading.h"

namespace {

constexpr UIName Field("AvatarModificationField"), Torch("TorchViewport");
constexpr uint32_t RotationSlider = UIName("RotationSlider"), RotationOver = UIName("MouseRotationOverField"),
                   ZoomWord = UIName("ZoomButtonWord"), Music = UIName("music"), Stops = UIName("num_stop_locations"),
                   Label = StringHash("label");
constexpr uint32_t SliderPosition = ui_scroll::Position[0];

// What of a figure fills the picture, in parts of its height, and how far above that the eye is.
struct View {
    float from, to, above;
};
// Whole leaves 8 hundredths of his height free above him and 14 below his feet; Head shows what
// lies above 0.8 of his height.
constexpr View Whole{-0.14f, 1.08f, 0.12f}, Head{0.8f, 1.04f, 0.02f};

// With no newcomer chosen one starts from a blank result, which is not entered into the context
// here.
std::shared_ptr<gmCharGenResult> ChosenNewcomer(const ScreenContext& context) {
    const auto chosen = context.newcomers.find(context.selectedNewcomer);
    return chosen == context.newcomers.end() ? std::make_shared<gmCharGenResult>() : chosen->second;
}

}  // namespace

// The features are a mask of the keys in Features. The page also sets whether the camera starts
// near.
struct AvatarModificationScreen::Page {
    uint32_t button, field, features;
    bool isNear;
};
// Each key belongs to exactly one page. 0x8F is 0x1, 0x2, 0x4, 0x8 and 0x80: build, height, both
// of the skin and the special one. A new feature needs its bit here too, or neither its tab nor
// RandomizeShown will know of it.
const AvatarModificationScreen::Page AvatarModificationScreen::Pages[] = {
    {UIName("BodyButton"), UIName("BodyField"), 0x8F, false},  // the first one is shown at first
    {UIName("HeadButton"), UIName("HeadField"), 0x1870, true},
    {UIName("ClothingButton"), UIName("ClothingField"), 0x700, false},
};

// Their elements are called so, with an ending.
struct AvatarModificationScreen::Feature {
    uint32_t key;
    const char* name;
};
// Each key is a single bit, so that keys can be joined into masks. The name with an ending gives
// the id of an element, such as "HeightSlider".
const AvatarModificationScreen::Feature AvatarModificationScreen::Features[] = {
    {0x2, "Height"},
    {0x1, "Build"},
    {0x4, "SkinTone"},
    {0x8, "SkinDetail"},
    {0x800, "FaceDetail"},
    {0x10, "HeadDetail"},
    {0x20, "HeadFrill"},
    {0x40, "FrillColor"},
    {0x80, "Special"},
    {0x1000, "EyeColor"},
    {0x100, "ShirtClothingColor"},
    {0x200, "PantsClothingColor"},
    {0x400, "BootsClothingColor"},
};

struct AvatarModificationScreen::Button {
    uint32_t name;
    void (AvatarModificationScreen::*press)();
};
// A released button that is not in this table is taken for the tab of a page.
const AvatarModificationScreen::Button AvatarModificationScreen::Buttons[] = {
    {UIName("BackButton"), &AvatarModificationScreen::GoBack},
    {UIName("NextButton"), &AvatarModificationScreen::AskName},
    {UIName("CancelButton"), &AvatarModificationScreen::EndAskingName},
    {UIName("ZoomButton"), &AvatarModificationScreen::Zoom},
    {UIName("RandomizeCurrentButton"), &AvatarModificationScreen::RandomizeShown},
    {UIName("RandomizeAllButton"), &AvatarModificationScreen::RandomizeAll},
};

AvatarModificationScreen::AvatarModificationScreen(UIScreenManager& screens, CharacterGen& newcomers)
    : UIScreen(screens), rules(newcomers), newcomer(ChosenNewcomer(*GetScreenContext())), character(*newcomer) {
    field = FindElement(layout::ShapeCharacter, Field);
    (void)FindElement(layout::ShapeCharacter, Torch);
    for (const Button& each : Buttons)
        ListenToElement(each.name, MouseReleaseOn);
    for (const Page& each : Pages)
        ListenToElement(each.button, MouseReleaseOn);
    ListenToElement(RotationSlider, ui_scroll::NewPosition);
    ListenToElement(RotationOver, ui_message::MouseMoveTop);
    ListenToMessage(ui_notice::ActionPressed);

    // The order matters: the figure must stand before ShowPage frames it, and choices must be
    // filled before SyncSliders reads them.
    BuildModel();
    LoadChoices();
    SyncSliders();
    ShowPage(Pages[0].button);
    // Each race's viewport names its own music, which is why BuildModel has to come first.
    const DataID music = viewport ? viewport->GetDataIdProperty(Music) : 0;
    if (music) GetScreenContext()->PlayMusic(music);
}

AvatarModificationScreen::~AvatarModificationScreen() = default;

// --- the figure -----------------------------------------------------------------------------------------------------

// Each race has a viewport of its own.
void AvatarModificationScreen::BuildModel() {
    // A starting point, so that the first move of the mouse is not measured from nowhere.
    lastMouse = UIManager::Get()->GetCursorPlace();
    PString race;
    VisualDesc look;
    // If the race has no name or the looks can't be had, there is no viewport and no figure, and
    // the screen goes on without them.
    if (!EnumValueToName(enumeration::Races, character.race, race) ||
        !character.QueryAppearance(rules, character.QuerySelectorData(rules), look))
        return;
    // The id is made from the lower-case name: a race called "Stone" would stand in
    // "stoneViewport".
    race.ToLower();
    const PString name = PString::Concat(race, "Viewport");
    viewport = dynamic_cast<UIViewport*>(FindElement(layout::ShapeCharacter, UIName(name.Text())));
    (void)figure.Stand(viewport, look);
}

void AvatarModificationScreen::RefreshModel() {
    VisualDesc look;
    if (!figure || !character.QueryAppearance(rules, character.QuerySelectorData(rules), look)) return;
    figure.SetLook(look);
    // One sees him grow, but not out of the picture.
    constexpr float Room = 1.03f;
    // Near, the camera follows each change, since the head moves with the height. From afar it
    // stays until he is more than 3 percent taller than when last framed: framed at 2.0 he may
    // grow to 2.06. That still fits, as Whole reaches to 1.08.
    if (isZoomed || figure.GetHeight() > framedHeight * Room) Frame();
}

void AvatarModificationScreen::Frame() {
    // The word names what the button would do next. It changes even when there is no figure to
    // frame.
    if (UIElement* const word = field ? field->FindDescendantById(ZoomWord) : nullptr)
        word->SetText(InterfaceText(isZoomed ? "ID_AvModify_ZoomOut" : "ID_AvModify_Zoom"));
    CameraElement* const camera = figure.Camera();
    if (!camera || !figure) return;
    // Remembered for RefreshModel, which measures growth against it.
    const float height = framedHeight = figure.GetHeight();
    const View& view = isZoomed ? Head : Whole;
    // For a height of 2 and the whole view, the middle is 2 * 0.94 / 2 = 0.94 and half the picture
    // 2 * 1.22 / 2 = 1.22.
    const float middle = height * (view.from + view.to) / 2, half = height * (view.to - view.from) / 2;
    // Half the picture over the tangent of half the angle: at 90 degrees the tangent is 1, so the
    // eye stands 1.22 away in that example, and at a height of 0.94 + 0.24 = 1.18.
    const float away = half / std::tan(camera->camera.fieldOfView * RadiansPerDegree / 2);
    const Vector eye{0, away, middle + height * view.above};
    ::Frame place;
    place.origin = eye;
    place.SetFacing(Vector{0, 0, middle} - eye);
    camera->SetFrame(place);
    // The light comes from where the camera stands, a little lower, and so has to be set along
    // with it. It reuses the camera's place, which must be final by then.
    if (auto* const lamp = dynamic_cast<LightElement*>(figure.Find(scene_element::Lamp))) {
        constexpr float BelowEye = 0.5f;
        lamp->light->kind = LightKind::Directional;
        lamp->light->diffuse = {0.6f, 0.6f, 0.6f, 1};
        lamp->light->ambient = {0.1f, 0.1f, 0.1f, 1};
        place.origin.z -= BelowEye;
        lamp->SetFrame(place);
    }
    Rotate();
}

void AvatarModificationScreen::Rotate() {
    const UIElement* const slider = field ? field->FindDescendantById(RotationSlider) : nullptr;
    if (!slider) return;
    ::Frame place;
    // The slider runs from 0 to 1 over one full turn: 0.25 is 90 degrees.
    place.SetHeading(Heading(slider->GetFloatProperty(SliderPosition) * 360));
    figure.SetFrame(place);
}

// With the button held, the mouse turns him as far as it would move the slider.
void AvatarModificationScreen::DragModel() {
    const UIManager& ui = *UIManager::Get();
    const platform::Point mouse = ui.GetCursorPlace();
    UIElement* const slider = field ? field->FindDescendantById(RotationSlider) : nullptr;
    // The second press of a double click counts as holding, too. A slider without width would mean
    // a division by zero.
    if (slider && slider->GetWidth() > 0 &&
        (ui.IsButtonHeld(action::CLICK_LEFT) || ui.IsButtonHeld(action::DOUBLE_CLICK_LEFT))) {
        // A move of 50 to the right over a slider 200 wide adds 0.25, a quarter turn.
        const float turned = slider->GetFloatProperty(SliderPosition) -
                             static_cast<float>(lastMouse.x - mouse.x) / static_cast<float>(slider->GetWidth());
        // Past one end it starts again at the other, where he faces the same way, so that he can
        // be turned on and on.
        slider->SetFloatProperty(SliderPosition, turned < 0 ? 1 : turned > 1 ? 0 : turned);
        Rotate();
    }
    // Kept up to date without the button as well; otherwise he would jump when a drag begins, by
    // all that the mouse had moved before.
    lastMouse = mouse;
}

void AvatarModificationScreen::Zoom() {
    isZoomed = !isZoomed;
    Frame();
}

// --- his features ---------------------------------------------------------------------------------------------------

UIElement* AvatarModificationScreen::Find(const Feature& feature, const char* ending) const {
    return field ? field->FindDescendantById(UIName(PString::Concat(feature.name, ending).Text())) : nullptr;
}

void AvatarModificationScreen::LoadChoices() {
    uint32_t known = 0;
    for (const Feature& each : Features) {
        LoadFeature(each);
        if (choices.contains(each.key)) known |= each.key;
    }
    for (const Page& each : Pages) {
        UIElement* const button = field ? field->FindDescendantById(each.button) : nullptr;
        // A tab whose features are all unknown for this race and sex would open an empty page.
        if (button) button->SetVisible((known & each.features) != 0);
    }
}

void AvatarModificationScreen::LoadFeature(const Feature& feature) {
    const uint32_t race = character.race, sex = character.sex;
    std::vector<float> values;
    rules.QueryWithList(race, sex, feature.key, values);
    // A feature without values gets no entry in choices. The other methods rely on that: whatever
    // is found there has at least one value.
    if (values.empty()) {
        if (UIElement* const own = Find(feature, "Field")) own->SetVisible(false);
        return;
    }
    choices[feature.key] = std::move(values);
    StringInfo name;
    rules.QueryText(race, sex, feature.key, name);
    if (UIElement* const label = Find(feature, "Label")) label->SetText(name);
    constexpr std::pair<const char*, const char*> Hints[] = {{"Slider", "ID_AvModify_TT_Slider"},
                                                             {"RightButton", "ID_AvModify_TT_RButton"},
                                                             {"LeftButton", "ID_AvModify_TT_LButton"}};
    for (const auto& [ending, token] : Hints) {
        UIElement* const element = Find(feature, ending);
        if (!element) continue;
        StringInfo hint = InterfaceText(token);
        hint.SetVariableStringInfo(Label, name);
        element->SetTooltipText(hint);
        // Comparing the pointers is enough, as ending comes from this very array. Only the slider
        // is listened to, not the two buttons.
        if (ending == Hints[0].first) ListenToElement(element->GetId(), ui_scroll::NewPosition);
    }
}

void AvatarModificationScreen::SyncSliders() {
    for (const Feature& each : Features) {
        const auto found = choices.find(each.key);
        UIElement* const slider = found == choices.end() ? nullptr : Find(each, "Slider");
        if (!slider) continue;
        const std::vector<float>& values = found->second;
        const auto at = std::ranges::find(values, character.GetFloat(each.key)) - values.begin();
        // The current value is sought by exact equality; if it is not among the choices, the
        // slider goes to the first one.
        const size_t index = static_cast<size_t>(at) < values.size() ? static_cast<size_t>(at) : 0;
        // At least 1, so that a single choice does not divide by zero. The fourth of five values
        // stands at 3 / 4 = 0.75.
        const float last = std::max(static_cast<float>(values.size()) - 1, 1.0f);
        slider->SetIntProperty(Stops, static_cast<int32_t>(values.size()));
        slider->SetFloatProperty(SliderPosition, static_cast<float>(index) / last);
    }
}

// The reverse of SyncSliders: 0.75 of five values gives 4 * 0.75 = 3, the fourth. Call it only for
// a feature that is in choices, since the lookup would otherwise add an empty list.
void AvatarModificationScreen::SetFeature(uint32_t feature, float slider) {
    constexpr float Rounding = 0.000025f;
    const std::vector<float>& values = choices[feature];
    const float last = static_cast<float>(values.size()) - 1;
    // The cast cuts off the fraction, so a 3 that came out as 2.9999998 would fall to 2 without
    // the small addition. The clamp keeps a slider at 1 from going past the last value.
    const float index = std::clamp(last * slider + Rounding, 0.0f, last);
    character.features.Set(feature, values[static_cast<size_t>(index)]);
}

// Takes a mask of features. The character is changed first; the sliders and the figure are then
// both read from it.
void AvatarModificationScreen::Randomize(uint32_t features) {
    character.ApplyWithValue(rules, features);
    SyncSliders();
    RefreshModel();
}

// --- what the player does -------------------------------------------------------------------------------------------

void AvatarModificationScreen::ShowPage(uint32_t button) {
    for (const Page& each : Pages) {
        const bool isShown = each.button == button;
        UIElement* const tab = field ? field->FindDescendantById(each.button) : nullptr;
        UIElement* const page = field ? field->FindDescendantById(each.field) : nullptr;
        // The tab of the open page is ghosted, the others are not.
        if (tab) tab->SetBoolProperty(ui_property::Ghosted, isShown);
        if (page) page->SetVisible(isShown);
        // Opening a page overrides what the zoom button had set.
        if (isShown) isZoomed = each.isNear;
    }
    Frame();
}

uint32_t AvatarModificationScreen::ShownFeatures() const {
    for (const Page& each : Pages) {
        const UIElement* const page = field ? field->FindDescendantById(each.field) : nullptr;
        if (page && page->IsVisible()) return each.features;
    }
    // With no page to be seen, the mask stands for all features.
    return ~0u;
}

void AvatarModificationScreen::OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t) {
    if (message == ui_message::MouseMoveTop) return DragModel();
    if (message == MouseReleaseOn) {
        const auto* const pressed = std::ranges::find(Buttons, elementId, &Button::name);
        return pressed == std::end(Buttons) ? ShowPage(elementId) : (this->*pressed->press)();
    }
    if (elementId == RotationSlider) return Rotate();
    for (const Feature& each : Features) {
        // The slider is known by the element itself, as its id is put together from the feature's
        // name. Features without choices are passed over before anything is looked up.
        if (choices.contains(each.key) && Find(each, "Slider") == sender)
            SetFeature(each.key, sender->GetFloatProperty(SliderPosition));
    }
    RefreshModel();
}

// Escape leads back by one step, but not while the server makes him.
void AvatarModificationScreen::OnMessage(uint32_t, uintptr_t action) {
    // The parameter does not hide the namespace of the same name, because a name before the colons
    // is looked up only among namespaces and types.
    if (action != action::CANCEL) return;
    if (!nameQuestion) return GoBack();
    if (!nameQuestion->IsBusy()) EndAskingName();
}

void AvatarModificationScreen::GoBack() {
    // The notice goes up before the other screen is asked for, so that the player sees it while he
    // waits.
    GetScreenManager()->Popups().ShowPopup(*this, InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait);
    GetScreenManager()->RequestScreen(screen_name::MakeCharacter);
}

void AvatarModificationScreen::AskName() {
    // Pressing the button again keeps the open question, with what has been entered there, instead
    // of starting another.
    if (!nameQuestion) nameQuestion = std::make_unique<NameConfirmationPanel>(*this, rules, character);
}

void AvatarModificationScreen::EndAskingName() {
    // Destroys the panel, and does nothing when none is open.
    nameQuestion.reset();
}
