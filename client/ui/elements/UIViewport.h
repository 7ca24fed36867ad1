#pragma once

// Shows a scene of the interface as one of its cameras sees it. It draws nothing itself: the layer at its tree's root
// does, behind all elements.

#include "client/ui/UIElement.h"

class UIViewport final : public UIElement {
public:
    explicit UIViewport(const UIElementDesc& description);

    void AttachToLayer(UILayer* newLayer) override;
    bool SetDataIdProperty(uint32_t name, DataID value) override;
    bool SetTextProperty(uint32_t name, const PString& value) override;

    DataID GetSceneId() const { return sceneId; }
    // 0 where nothing is shown.
    uint32_t GetCamera() const { return View() ? View()->cameraId : 0; }
    // Before it is shown for the first time, and when it will not be shown for long.
    void LoadScene() const;
    void UnloadScene() const;

private:
    SceneView* View() const { return GetRootLayer() ? GetRootLayer()->Scene() : nullptr; }
    void ApplyCamera();

    DataID sceneId = 0;
};
