#pragma once

// What somebody new looks like: sliders for his features, on a page each for head, body and clothes, and his figure
// beside them, which follows at once and can be turned.
//
// What a feature can be, the scripts say (CharacterGen). One that nobody like him has is not shown.

#include <map>
#include <optional>

#include "client/gameui/common/ShownFigure.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "client/ui/UIScreen.h"

class NameConfirmationPanel;

class AvatarModificationScreen final : public UIScreen {
public:
    AvatarModificationScreen(UIScreenManager& screens, CharacterGen& rules);
    ~AvatarModificationScreen() override;

private:
    struct Page;
    struct Feature;
    struct Button;
    static const Page Pages[];
    static const Feature Features[];
    static const Button Buttons[];

    void OnMessage(uint32_t message, uintptr_t action) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    UIElement* Find(const Feature& feature, const char* ending) const;
    void BuildModel();
    void LoadChoices();
    void LoadFeature(const Feature& feature);
    void SyncSliders();
    void SetFeature(uint32_t feature, float slider);
    void Randomize(uint32_t features);
    void RefreshModel();

    void ShowPage(uint32_t button);
    uint32_t ShownFeatures() const;
    void Frame();
    void Rotate();
    void DragModel();

    void RandomizeShown() { Randomize(ShownFeatures()); }
    void RandomizeAll() { Randomize(~0u); }
    void Zoom();
    void GoBack();
    void AskName();
    void EndAskingName();

    CharacterGen& rules;
    const std::shared_ptr<gmCharGenResult> newcomer;  // stays as he was shaped while the player looks at others
    gmCharGenResult& character;
    UILink<> field;
    UILink<UIViewport> viewport;
    ShownFigure figure;
    std::map<uint32_t, std::vector<float>> choices;  // by feature
    platform::Point lastMouse;
    bool isZoomed = false;
    float framedHeight = 0;  // of the figure, when the eye was placed
    std::unique_ptr<NameConfirmationPanel> nameQuestion;
};
