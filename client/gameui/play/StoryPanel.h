#pragma once

// A story told in pictures, over the whole screen: one picture after the other, each with its sounds and what is read.
// Two fields take turns, so that a picture fades into the next one. When the last one has been seen, the game is told
// (StoryEnded).

#include <vector>

#include "client/data/RequestCallback.h"
#include "client/qualities/records/gmActInfo.h"
#include "client/ui/UIController.h"

class StoryPanel final : public UIPanelController, private RequestCallback {
public:
    // Some stories may be ended by a key.
    StoryPanel(UIController& parent, const gmSceneInfoList& toldScenes, bool canBeSkipped);
    ~StoryPanel() override;

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnComplete(uint32_t handle, RequestStatus status, uint32_t userValue) override;

    void Load();
    void Begin();
    void ShowNext();
    void Show(const gmKeyframe& keyframe);
    void Stop();
    void End();
    void Enter(uint32_t frame);

    UIElement* background = nullptr;
    UIElement* fields[2] = {};
    const gmSceneInfoList scenes;
    const bool isSkippable;
    std::vector<gmKeyframe> keyframes;
    size_t next = 0;
    double dueTime = 0;

    uint32_t request = 0;  // for the data of all of it; 0 when nothing is waited for
    bool isLoaded = false, isOpen = false, isRunning = false;

    size_t shown = 0;  // which of the fields is seen
    DataID picture = 0;
    StringInfo subtitle;
    uint32_t music = 0, voice = 0;  // that are heard
};
