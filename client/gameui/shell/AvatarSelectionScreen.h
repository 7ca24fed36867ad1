#pragma once

// From where somebody new comes: of each race and sex one stands before the player. Whom he points at tells of himself,
// and whom he clicks becomes his character, whose looks he chooses next (AvatarModificationScreen.h).

#include "client/qualities/records/gmCharGenResult.h"
#include "client/scene/body/SceneFigures.h"
#include "client/ui/UIScreen.h"

class UIScene;
class UIViewport;

class AvatarSelectionScreen final : public UIScreen {
public:
    AvatarSelectionScreen(UIScreenManager& screens, CharacterGen& rules);
    ~AvatarSelectionScreen() override;

private:
    struct Model {
        InstanceID id;
        SceneFigure* figure;  // the stage has it
        uint32_t raceAndSex;
        uint32_t description;  // the state in which it is told
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    void LoadNewcomers();
    void BuildModels();
    void AddModel(uint32_t race, uint32_t sex, SceneModel& stage);
    void HoldThings(const gmRaceSexInfo& look, SceneFigure& figure);
    void FindHovered();
    void Look();
    void Enter(const Model* model);
    void Choose();
    void OnKey(uint32_t action);
    void Leave(UIName screen);

    CharacterGen& rules;
    UILink<UIViewport> viewport;
    UIScene* scene = nullptr;
    SceneFigures figures;
    FlatTable<uint32_t, gmRaceSexInfo> looks{32};
    FlatTable<uint32_t, std::vector<uint32_t>> races{32};
    std::vector<Model> models;
    const Model* hovered = nullptr;
    bool isPicking = false;  // the mouse has moved since the last look
    bool isLooking = false;  // the next picture answers
    bool isClicked = false;  // and tells whom he chose
    bool isChosen = false;
};
