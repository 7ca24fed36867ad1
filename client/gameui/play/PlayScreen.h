#pragma once

// The game itself: the land, and the panels over it. It comes when the player enters with one of his characters, and
// goes when he has left the world.
//
// Panels stand from the moment when the server has described the player until he leaves. What asks or tells him
// something at once is a popup; while one of those that wait for him is open, the interface can be neither hidden nor
// shown.

#include <memory>
#include <optional>

#include "client/events/GameEventListener.h"
#include "client/gameui/common/PanelTable.h"
#include "client/gameui/play/MouseLookCursorPanel.h"
#include "client/gameui/play/StoryPanel.h"
#include "client/ui/PopupQueue.h"
#include "client/ui/UIScreen.h"
#include "core/InstanceID.h"

class IProgram;

class PlayScreen final : public UISceneScreen, private GameEventListener {
public:
    PlayScreen(UIScreenManager& screens, IProgram& ofProgram, const PanelTable& panelTable);
    ~PlayScreen() override;

    // Nothing happens while something waits for his answer.
    void SetActive(bool on) override;
    void SetArgument(const wpstring& text) override;
    void OnContextChanged() override;

private:
    struct Panel {
        std::unique_ptr<UIPanelController> controller;
        uint32_t action;  // that shows and hides it; 0 for none
    };
    // What he is asked about two objects.
    struct Question {
        uint32_t popup = 0;
        InstanceID first = InstanceID::Null, second = InstanceID::Null;
        uint32_t value = 0;
    };
    // What he is told, until he has read it.
    struct Note {
        uint32_t popup;
        StringInfo text;
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    // --- the player comes and goes ---
    void AwaitWorld();
    bool HasEntered() const { return !panels.empty(); }
    void OnWorldEntered() override;
    void OnLogOutWanted() override { wantsToLeave = true; }
    void OnQuitWanted() override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void MakePanels();
    void Leave(bool waits);
    void AskToLeave();
    void OnEscape();
    // One of those that stand over the land, or all that the toolbar has opened. False when there is none.
    bool CloseWindow() const;
    bool CloseSides() const;
    // Nobody is selected, and neither a text nor the view has the keys.
    bool IsAtRest() const;

    // --- what he is asked and told ---
    void OnDeathChanged(WeenieObject& source, bool isDead) override;
    void OnResurrectionOffered(WeenieObject& source, const StringInfo& name) override;
    void OnResurrectPressed(uint32_t popup) override;
    void OnConfirmationAsked(WeenieObject& source, InstanceID first, InstanceID second, uint32_t value,
                             const StringInfo& text) override;
    void OnPopupAnswered(uint32_t popup, bool isYes) override;
    void OnMessageShown(WeenieObject& source, const StringInfo& text, bool replaces) override;
    void OnOkPressed(uint32_t popup) override;
    void Tell(const StringInfo& text, bool replaces);
    // With the name of somebody who offers to raise him.
    void ShowDeath(const StringInfo& name);
    uint32_t Ask(const StringInfo& text, PopupKind kind, bool replaces);
    // Forgets it, too.
    void Dismiss(uint32_t& popup);

    // --- the world behind ---
    void OnPlayerRelocated() override;
    void OnLandReady() override;
    void OnSceneDrawn() override;
    void OnWorldHidden(bool isHidden) override;
    void ShowJourney();
    void EndStoryOfJourney();

    // --- a story ---
    void OnScenesShown(WeenieObject& source, const gmSceneInfoList& scenes) override;
    void OnStoryToggled(bool isActive, const gmSceneInfoList& scenes) override;
    void OnStoryEnded(const gmSceneInfoList& scenes) override;
    void UpdateStory(const gmSceneInfoList& scenes);

    // --- where his windows stand ---
    void OnOptionsLoaded(WeenieObject& source) override;
    void OnLayoutChanged() override;
    void RestoreMovedWindows(const UISaveLocations& before);
    void KeepWindows();

    void TogglePanel(uint32_t action);

    IProgram& program;
    const PanelTable& panelRows;
    std::vector<Panel> panels;
    UIElement* jukeBox = nullptr;
    std::optional<MouseLookCursorPanel> mouseLook;
    std::unique_ptr<StoryPanel> story;
    bool isStoryActive = false;  // one that he has to see
    bool isStoryEnding = false;  // with his journey

    double awaitedSince = 0;  // the world, in local time
    double askedFrom = 0;     // whether he goes on waiting
    bool hasLeft = false, wantsToLeave = false;
    bool isPlaceReady = false;    // the land around him is there
    bool hasNoCinematic = false;  // nothing else is to be seen than the land

    std::optional<UISaveLocations> placesBefore;  // while the screen changes its size
    double keepTime = 0;                          // of what the player has moved; 0 when all is kept

    uint32_t pleaseWait = 0, death = 0, farewell = 0;  // popups
    Question question;
    std::vector<Note> notes;
};
