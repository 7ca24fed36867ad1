#pragma once

// A small scene for the interface: things that may move, lights, and cameras to look at them with.
//
// It is stored as descriptions; its elements are made of them when it is first shown.

#include <memory>
#include <vector>

#include "client/data/DataObject.h"
#include "client/render/frame/PickQuery.h"
#include "client/render/frame/UISceneElement.h"
#include "core/math/RGBAColor.h"

class UIScene final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::UIScene;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

    // Stops at the first that cannot be made.
    [[nodiscard]] bool CreateElements(SceneMakers& makers);
    void DestroyElements() { elements.clear(); }
    // Null for id 0, and when there is none.
    UISceneElement* FindById(uint32_t id) const;
    UISceneElement& AddElement(std::unique_ptr<UISceneElement> element) {
        return *elements.emplace_back(std::move(element));
    }
    void RemoveElement(const UISceneElement& element) {
        std::erase_if(elements, [&element](const auto& each) { return each.get() == &element; });
    }
    // Once a frame.
    void UpdateElements();
    // As the camera of that element sees it. Without one there is nothing to see.
    void Draw(RenderFrame& frame, uint32_t cameraId);

    // The next picture answers what is drawn there.
    void RequestPick(const platform::PixelRect& rect, uint32_t value);
    bool IsPicking() const { return isPickRequested; }  // no picture has answered yet
    const std::vector<PickEntry>& PickResults() const { return pickResults; }

    std::vector<EntityDesc> descriptions;
    RGBAColor fogColor{0.5f, 0.5f, 0.5f, 1};
    uint32_t fogEnabled = 0;
    float fogStart = -1, fogEnd = -1;

private:
    void SetLights(RenderFrame& frame) const;
    void DrawElements(RenderFrame& frame) const;

    std::vector<std::unique_ptr<UISceneElement>> elements;
    bool isPickRequested = false;
    platform::PixelRect pickRect;
    uint32_t pickValue = 0;
    std::vector<PickEntry> pickResults;
};

// Keeps each scene that was shown.
class UISceneCache {
public:
    explicit UISceneCache(SceneModelMaker& models) : makers{models} {}
    UISceneCache(const UISceneCache&) = delete;
    ~UISceneCache() { ReleaseAll(); }

    // Null when it cannot be had; that is tried anew the next time.
    UIScene* SceneFor(DataID id);
    // For scenes that no file holds.
    void Add(RefHandle<UIScene> scene) { scenes.push_back(std::move(scene)); }
    void RestoreAll();
    bool Remove(DataID id);
    void ReleaseAll();
    SceneMakers& Makers() { return makers; }

private:
    SceneMakers makers;
    std::vector<RefHandle<UIScene>> scenes;
};
