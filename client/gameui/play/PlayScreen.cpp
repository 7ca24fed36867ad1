/*
 * Runs the time in the world from the journey there to the return to the characters. Frame notices
 * drive what has to wait: patience with a silent server, the wish to leave, saving moved windows
 * and the end of a story. OnWorldEntered builds the panels and registers for the player's events;
 * Leave undoes this once, from a frame or from the destructor. Popups are known by their ids, with
 * 0 for none, and an answer is matched against those ids. The flags for place, cinematic and story
 * together decide in ShowJourney whether the travel effect is held.
 */
#include "client/gameui/play/PlayScreen.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/gameui/common/TellPlayer.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/input/DirectInputManager.h"
#include "client/net/ClientNet.h"
#include "client/net/GlueMessages.h"
#include "client/net/PacketController.h"
#include "client/scene/WorldView.h"
#include "client/services/IProgram.h"
#include "client/ui/UIScreenManager.h"
#include "client/ui/UITexts.h"
#include "core/GameClock.h"
#include "core/ids/Layouts.h"
#include "core/ids/PlayTexts.h"

namespace {

constexpr UIName JukeBox("JukeBoxField"), Characters("characterselection");
constexpr uint32_t LeaveButton = UIName("LeaveWorldButton");

}  // namespace

PlayScreen::PlayScreen(UIScreenManager& screens, IProgram& ofProgram, const PanelTable& panelTable)
    : UISceneScreen(screens), program(ofProgram), panelRows(panelTable) {
    GetScreenContext()->PlayMusic(0);
    program.UseChosenResolution(true);
    // It counts popups by hearing them come and go, so it has to exist before this screen opens
    // its first one.
    mouseLook.emplace(*this);
    GameEventRegistry::Listen(*this, game_event::PlayerRelocated, game_event::LandReady, game_event::SceneDrawn,
                              game_event::WorldHidden, game_event::WorldEntered, game_event::LogOutWanted,
                              game_event::QuitWanted, game_event::ResurrectPressed, game_event::OkPressed,
                              game_event::LayoutChanged, game_event::StoryToggled, game_event::StoryEnded,
                              game_event::PopupAnswered);
    ListenToMessage(ui_notice::Frame);
    ListenToMessage(ui_notice::BeforeRelayout);
    ListenToMessage(ui_notice::AfterRelayout);
    ListenToMessage(ui_notice::ActionPressed);  // before the panels do
    ListenToElement(LeaveButton, ui_message::MouseReleaseOn);
    ShowJourney();
}

PlayScreen::~PlayScreen() {
    // A screen that goes without having left does so now, while its panels are still there.
    // Nothing is waited for, so no popup is opened.
    if (!hasLeft) Leave(false);
    // The server of the characters sends him to one of the game whenever he enters.
    if (PacketController* const packets = PacketController::Get()) packets->GetNet().ResetAfterSwitch();
    // The list is emptied before the popups are dismissed, so an answer that arrives meanwhile
    // does not change what this loop walks over.
    for (const Note& each : std::exchange(notes, {}))
        GetScreenManager()->Popups().DismissPopup(each.popup);
    // Panels go in the reverse order of their making. Popping them one by one guarantees that;
    // clearing the vector would not promise an order.
    while (!panels.empty())
        panels.pop_back();
    mouseLook.reset();
    if (jukeBox) UIManager::Get()->DestroyElement(jukeBox);
    program.UseChosenResolution(false);
}

void PlayScreen::SetActive(bool on) {
    // While one of these is up, a request to show or hide the windows is dropped, not remembered.
    // Code that has to get through calls the base class directly or gets rid of them first.
    if (!pleaseWait && !death && !question.popup && !story) UISceneScreen::SetActive(on);
}

void PlayScreen::SetArgument(const wpstring& text) {
    constexpr uint32_t Notice = 1;
    GameEventRegistry::Tell(game_event::TextArrived, Notice, LiteralText(text));
    TellPlayer(LiteralText(text));
}

void PlayScreen::OnContextChanged() {
    Dismiss(farewell);
    GetScreenManager()->RequestScreen(Characters);
}

// --- the player comes and goes --------------------------------------------------------------------------------------

// The world's server may be slow, or silent, and so may the one that lists his characters when he turns back.
void PlayScreen::AwaitWorld() {
    constexpr double Patience = 3, SilencePatience = 15, PatienceOfWhoStays = 60;
    const double now = GameClock::LocalTime();
    // Zero means that no wait has begun. If it begins at 100, the popup comes after 103 and the
    // question after 115.
    if (awaitedSince == 0) {
        awaitedSince = now;
        askedFrom = now + SilencePatience;
    }
    if (!pleaseWait && now - awaitedSince > Patience)
        pleaseWait = Ask(InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait, false);
    if (GetScreenManager()->Popups().IsOpen(farewell)) {
        // As long as the question is open the deadline moves along. If the player sends it away at
        // 130, he is asked again after 190.
        askedFrom = now + PatienceOfWhoStays;
    } else if (now > askedFrom) {
        AskToLeave();
    }
}

// His script tells what it knows as soon as it hears that he plays, so everybody listens by then.
void PlayScreen::OnWorldEntered() {
    Dismiss(pleaseWait);
    // The panels are made at the first entry. A later one finds them, and only registers with the
    // player again and tells him to begin.
    if (panels.empty()) {
        Dismiss(farewell);
        MakePanels();
    }
    if (WeenieObject* const player = PlayerWeenie()) {
        EventRegistry& his = player->Events();
        his.Register(game_event::DeathChanged, *this);
        his.Register(game_event::OptionsLoaded, *this);
        his.Register(game_event::ObjectLeft, *this);
        his.Register(game_event::MessageShown, *this);
        his.Register(game_event::ResurrectionOffered, *this);
        his.Register(game_event::ConfirmationAsked, *this);
        his.Register(game_event::ScenesShown, *this);
        const bool hasRules = player->GetScriptHandle() != NullHandle;  // the log says why not
        if (!hasRules) Tell(InterfaceText("ID_Play_NoRules"), false);
        weenie_call::BeginPlay(player);
    }
    // This marks that no cinematic is on, so the journey can end as soon as the land is ready.
    OnWorldHidden(false);
}

void PlayScreen::MakePanels() {
    jukeBox = CreateElementFromLayout(layout::Popups, JukeBox);
    for (const PanelRow& row : panelRows.screen)
        panels.push_back({row.make(*this, nullptr), row.action});
}

void PlayScreen::Leave(bool waits) {
    // The flag is set before anything else, so a second call, such as the destructor's, does
    // nothing.
    if (std::exchange(hasLeft, true)) return;
    // The story, the death popup and the question have to be gone before SetActive below, which
    // refuses while one of them is there.
    story.reset();
    Dismiss(death);
    Dismiss(farewell);
    Dismiss(question.popup);
    question = {};
    SetActive(true);
    KeepWindows();
    if (WeenieObject* const player = PlayerWeenie()) {
        player->Events().UnregisterAll(*this);
        weenie_call::KeepOptions(player);
    }
    if (waits) {
        // Zero lets AwaitWorld start its patience anew, this time for the way back.
        awaitedSince = 0;
        if (!pleaseWait) pleaseWait = Ask(InterfaceText("ID_Wait_PleaseWait"), PopupKind::Wait, false);
        while (!panels.empty())
            panels.pop_back();
    }
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    (void)SendLeaveWorld(objects ? objects->PlayerID() : InstanceID::Null);  // without a connection he is out already
    // His journey ends where the next screen has land.
    if (GetScreenManager()->GetSceneView().HasScene()) GetScreenManager()->GetSceneView().HoldSceneEffect(true);
    ScriptHost::ResetCommandsGlobal();
}

void PlayScreen::AskToLeave() {
    const bool isAsked = GetScreenManager()->Popups().IsOpen(farewell);
    // Asking twice takes the question back, which is how Escape closes it.
    if (isAsked) return Dismiss(farewell);
    // The three cases are: he is in the world, he has left and waits for the way back, or he has
    // not arrived yet.
    const char* const text = HasEntered() ? "ID_Play_Leave" : hasLeft ? "ID_Play_Silence" : "ID_Play_TurnBack";
    farewell = Ask(InterfaceText(text), PopupKind::Confirmation, true);
}

bool PlayScreen::CloseWindow() const {
    const auto closes = [](const PanelRow& row) {
        UIElement* const button = row.closeButton ? UIManager::Get()->FindElement(row.closeButton) : nullptr;
        if (!button || !button->IsVisibleInTree()) return false;
        // The window is closed through its own button, so it does whatever a click there would
        // make it do.
        button->SendMessage(ui_message::MouseReleaseOn);
        return true;
    };
    // any_of stops at the first window that closes, so one key press closes one window. The
    // screen's rows are tried from the last to the first, and the toolbar's follow.
    return std::ranges::any_of(panelRows.screen | std::views::reverse, closes) ||
           std::ranges::any_of(panelRows.toolbar, closes);
}

bool PlayScreen::CloseSides() const {
    bool hasClosed = false;
    for (const PanelRow& row : panelRows.toolbar) {
        const UIElement* const window = row.field ? UIManager::Get()->FindElement(row.field) : nullptr;
        if (!window || !window->IsVisibleInTree()) continue;
        // The notice is the one that the window's key sends, so the window takes its usual way
        // out. Unlike CloseWindow, the loop goes on and closes all that are visible.
        UIManager::Get()->BroadcastMessage(ui_notice::ActionPressed, row.action);
        hasClosed = true;
    }
    return hasClosed;
}

bool PlayScreen::IsAtRest() const {
    // A selection, mouse look or a text with the focus each keep Escape from asking whether he
    // wants to leave. Without an input manager the selection alone decides.
    if (weenie_call::Selected(PlayerWeenie()) != InstanceID::Null) return false;
    return !GetInputManager() || (!GetInputManager()->IsMouseLook() && !GetInputManager()->GetTextFocus());
}

// A question and a story hear the key themselves, and what lies behind them stays.
void PlayScreen::OnEscape() {
    if (UIManager::Get()->IsTalking()) return;
    // The order of these tests matters. An open question to leave is taken back first, even after
    // he has left, and before he has entered the key can do nothing but ask. After that come
    // popups, one window, and the sides; the question is reached when none of them used the key.
    if (GetScreenManager()->Popups().IsOpen(farewell)) return AskToLeave();
    if (!hasLeft && !HasEntered()) return AskToLeave();
    if (hasLeft || mouseLook->HasPopups() || CloseWindow()) return;
    if (!CloseSides() && IsAtRest()) AskToLeave();
}

void PlayScreen::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    AskToLeave();
}

void PlayScreen::OnQuitWanted() {
    // A moved window may still be waiting for its half second. It is kept now, because no further
    // frame can be counted on.
    KeepWindows();
    weenie_call::KeepOptions(PlayerWeenie());
    program.Quit();
}

void PlayScreen::OnObjectLeft(WeenieObject& source, bool) {
    source.Events().UnregisterAll(*this);
}

// --- what he is asked and told --------------------------------------------------------------------------------------

uint32_t PlayScreen::Ask(const StringInfo& text, PopupKind kind, bool replaces) {
    return GetScreenManager()->Popups().ShowPopup(*this, text, kind, replaces);
}

void PlayScreen::Dismiss(uint32_t& popup) {
    // The id is cleared before the popup goes, so an answer that comes during the call no longer
    // matches it.
    GetScreenManager()->Popups().DismissPopup(std::exchange(popup, 0));
}

void PlayScreen::ShowDeath(const StringInfo& name) {
    Dismiss(death);
    // A valid name means that somebody offers to raise him, and he can say yes or no. An empty one
    // gives the plain message of his death.
    if (name.IsValid()) {
        StringInfo text;
        text.Set(StringHash("ID_ResurrectionPrompt"), string_table::Resurrection);
        text.SetVariableStringInfo(StringHash("PLAYER"), name);
        death = Ask(text, PopupKind::Confirmation, true);
    } else {
        death = Ask(InterfaceText("ID_Death_YouDied"), PopupKind::Resurrect, true);
    }
}

void PlayScreen::OnDeathChanged(WeenieObject&, bool isDead) {
    if (isDead) {
        // The windows have to be hidden before ShowDeath sets `death`, because SetActive refuses
        // from then on.
        SetActive(false);
        ShowDeath({});
    } else {
        Dismiss(death);
        UISceneScreen::SetActive(true);  // also while he is asked something else
    }
}

void PlayScreen::OnResurrectionOffered(WeenieObject&, const StringInfo& name) {
    ShowDeath(name);
}

void PlayScreen::OnResurrectPressed(uint32_t popup) {
    // Zero has to be refused by itself: `death` is 0 while no such popup is open, and would match.
    if (popup != death || popup == 0) return;
    death = 0;
    weenie_call::AcceptResurrection(PlayerWeenie());
}

void PlayScreen::OnConfirmationAsked(WeenieObject&, InstanceID first, InstanceID second, uint32_t value,
                                     const StringInfo& text) {
    // An earlier question that is still open is withdrawn without an answer; just one is kept at a
    // time.
    Dismiss(question.popup);
    question = {Ask(text, PopupKind::Confirmation, true), first, second, value};
}

void PlayScreen::OnPopupAnswered(uint32_t popup, bool isYes) {
    // Unused ids are 0 as well, so without this test a 0 would be taken for an answer about his
    // death.
    if (popup == 0) return;
    if (popup == death) {
        if (isYes) {
            death = 0;
            weenie_call::AcceptResurrection(PlayerWeenie());
        } else {
            weenie_call::DeclineResurrection(PlayerWeenie());
            // He has declined the offer but is still dead, so the plain death popup takes its
            // place.
            ShowDeath({});
        }
    } else if (popup == farewell) {
        farewell = 0;
        // After he has left, yes ends the program. Before that it sets a flag, and the next frame
        // calls Leave, so the panels are not destroyed from within this answer.
        if (isYes && hasLeft) program.Quit();
        wantsToLeave |= isYes;
    } else if (popup == question.popup) {
        // The question is emptied before Confirm is called, so a new one that arrives during that
        // call is not wiped out afterwards.
        const Question answered = std::exchange(question, {});
        if (isYes) weenie_call::Confirm(PlayerWeenie(), answered.first, answered.second, answered.value);
    }
}

void PlayScreen::OnMessageShown(WeenieObject&, const StringInfo& text, bool replaces) {
    Tell(text, replaces);
}

void PlayScreen::OnOkPressed(uint32_t popup) {
    std::erase_if(notes, [popup](const Note& each) { return each.popup == popup; });
}

// Whoever is told the same again before he has read it, reads it once.
void PlayScreen::Tell(const StringInfo& text, bool replaces) {
    auto note = std::ranges::find(notes, text, &Note::text);
    if (note != notes.end() && !replaces) return;
    // A new note starts with popup 0, so the Dismiss below has nothing to close. A known text that
    // replaces keeps its note and gets a new popup.
    if (note == notes.end()) note = notes.insert(note, {0, text});
    Dismiss(note->popup);
    note->popup = Ask(text, PopupKind::Message, replaces);
}

// --- the world behind -----------------------------------------------------------------------------------------------

// He sees how he travels until the land around him is there, and whatever else is to be seen is over.
void PlayScreen::ShowJourney() {
    WorldView& world = GetScreenManager()->GetSceneView();
    // The effect is held while either condition is open, and let go when the land is ready and no
    // cinematic runs. Whoever changes one of the two flags has to call this again for it to take
    // effect.
    if (world.HasScene()) world.HoldSceneEffect(!isPlaceReady || !hasNoCinematic);
}

void PlayScreen::OnPlayerRelocated() {
    isPlaceReady = isStoryEnding = false;
    if (!isStoryActive) ShowJourney();
}

void PlayScreen::OnLandReady() {
    // The first report after a relocation counts, and further ones are ignored until
    // OnPlayerRelocated clears the flag.
    if (std::exchange(isPlaceReady, true)) return;
    // A story still running now is left to EndStoryOfJourney. Marking the cinematic as over lets
    // the travel effect run out behind it.
    isStoryEnding = isStoryActive;
    hasNoCinematic |= isStoryActive;
    ShowJourney();
    GetScreenManager()->GetSceneView().TellWhenDrawn();
}

// A story that he has to see on his way hides the end of the journey, too: the land is drawn behind it until all of it
// is ready.
void PlayScreen::EndStoryOfJourney() {
    if (!isStoryEnding) return;
    WorldView& world = GetScreenManager()->GetSceneView();
    world.Enable();
    // This is asked every frame, and the story stays until the effect has ended.
    if (world.HasScene() && world.IsSceneEffectActive()) return;
    // Both flags have to be cleared first: UpdateStory ends the story only when it is no longer
    // active.
    isStoryActive = isStoryEnding = false;
    UpdateStory({});
}

void PlayScreen::OnSceneDrawn() {
    (void)SendSceneDrawn();
}

void PlayScreen::OnWorldHidden(bool isHidden) {
    hasNoCinematic = !isHidden;
    ShowJourney();
}

// --- a story --------------------------------------------------------------------------------------------------------

void PlayScreen::OnScenesShown(WeenieObject&, const gmSceneInfoList& scenes) {
    if (!story) story = std::make_unique<StoryPanel>(*this, scenes, true);
}

void PlayScreen::OnStoryToggled(bool isActive, const gmSceneInfoList& scenes) {
    // If the story is switched off while the land is not ready, this stays true and the panel
    // remains. OnLandReady then marks it as ending, and the frames finish it.
    isStoryActive = isActive || (isStoryActive && !isPlaceReady);  // it goes on until he can see the land
    hasNoCinematic = !isActive;
    UpdateStory(scenes);
}

void PlayScreen::OnStoryEnded(const gmSceneInfoList& scenes) {
    // The panel may finish before the story is over. It then stays, and this runs again from
    // UpdateStory once the story is no longer active.
    if (isStoryActive) return;
    story.reset();
    hasNoCinematic = true;
    ShowJourney();
    weenie_call::EndStory(PlayerWeenie(), scenes);
}

void PlayScreen::UpdateStory(const gmSceneInfoList& scenes) {
    // Switching off and ending meet here: an inactive story takes the same way out as one that was
    // watched to its end.
    if (!isStoryActive) return OnStoryEnded(scenes);
    if (!story) story = std::make_unique<StoryPanel>(*this, scenes, false);
}

// --- where his windows stand ----------------------------------------------------------------------------------------

void PlayScreen::OnOptionsLoaded(WeenieObject& source) {
    GameplayOptionsProfile options;
    if (!weenie_call::GetOptions(&source, options)) return;
    UISaveLocations places;
    options.GetSaveLocations(places);
    (void)RestoreElementLocations(places);
}

// A window on its way tells of each step, and the server hears where it ends. While all of them are hidden, as for the
// dead, that is no wish of the player.
void PlayScreen::OnLayoutChanged() {
    constexpr double Rest = 0.5;
    UISaveLocations places;
    const WeenieObject* const player = PlayerWeenie();
    // Between the two relayout notices `placesBefore` is set, and the moves made then are the
    // layout's, not the player's.
    if (hasLeft || !IsShown() || placesBefore || !player || !StoreElementLocations(places)) return;
    weenie_call::SetWindowPlaces(player, places);
    // Each step puts the time off again. With steps at 10.0 and 10.3, the windows are kept once,
    // at the first frame from 10.8 on.
    keepTime = GameClock::GameTime() + Rest;
}

// Whatever the player has not moved stays where its layout has it on the new screen.
void PlayScreen::RestoreMovedWindows(const UISaveLocations& before) {
    for (UIElement* const each : GetElements()) {
        FourFloatRecord usual, place;
        // `usual` is where the new layout has just put the element.
        if (!each->SaveLocation(usual)) continue;
        // The comparison has to come before SetSavedLocation, which overwrites the former usual
        // place that it is measured against. `place` is filled in by Get, and is restored only if
        // that succeeded and the edges differ.
        const bool isMoved = before.Get(static_cast<uint32_t>(each->GetLayout()->GetID()), each->GetId(), place) &&
                             place.edges != each->GetSavedLocation().edges;
        each->SetSavedLocation(usual);
        place.word = usual.word;
        if (isMoved) (void)each->RestoreLocation(place);
    }
    Refresh();
}

void PlayScreen::KeepWindows() {
    // A time of 0 means that nothing waits. The frame handler calls this in that case too, so the
    // test is what keeps it from saving every frame; the exchange makes each change be saved once.
    if (std::exchange(keepTime, 0) > 0) weenie_call::KeepWindows(PlayerWeenie());
}

// --- keys -----------------------------------------------------------------------------------------------------------

void PlayScreen::OnMessage(uint32_t message, uintptr_t data) {
    if (message == ui_notice::Frame) {
        // Leaving happens here, at the start of a frame, whoever set the flag. It is cleared
        // first, so one wish leads to one call.
        if (std::exchange(wantsToLeave, false)) Leave(true);
        if (!HasEntered()) AwaitWorld();
        if (GameClock::GameTime() >= keepTime) KeepWindows();
        EndStoryOfJourney();
    } else if (message == ui_notice::BeforeRelayout) {
        // The player's places are noted before the layout moves everything, for
        // RestoreMovedWindows to compare with.
        placesBefore.emplace();
        (void)weenie_call::GetWindowPlaces(PlayerWeenie(), *placesBefore);
    } else if (message == ui_notice::AfterRelayout) {
        if (placesBefore) RestoreMovedWindows(*placesBefore);
        // This has to be emptied before OnLayoutChanged, which returns at once while it is set.
        placesBefore.reset();
        OnLayoutChanged();
    } else if (data == action::CANCEL) {
        OnEscape();
    } else if (!HasEntered()) {
        return;  // the other keys are for the land
    } else if (data == action::INTERFACE) {
        if (!hasLeft) SetActive(!IsShown());
    } else if (data == action::USE) {
        weenie_call::UseSelected(PlayerWeenie());
    } else if (data == action::LEAVE) {
        wantsToLeave = true;
    } else {
        TogglePanel(static_cast<uint32_t>(data));
    }
}

void PlayScreen::TogglePanel(uint32_t action) {
    // A row without an action has 0 here and is left out, so an action of 0 cannot open it.
    const auto found = std::ranges::find_if(
        panels, [action](const Panel& each) { return each.controller && each.action && each.action == action; });
    // While the whole screen is hidden the key does nothing, so no panel changes its state unseen.
    if (found != panels.end() && IsShown()) found->controller->SetActive(!found->controller->IsShown());
}
