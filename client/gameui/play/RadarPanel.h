#pragma once

// Who is near, seen from above: a mark for each, with the player in the middle and what lies ahead of him above. Around
// it turns the ring that shows where north is. It also tells how lively the music is to be.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"
#include "core/math/RGBAColor.h"
#include "platform/win/Geometry.h"

class WorldObject;

class RadarPanel final : public UIPanelController, private GameEventListener {
public:
    explicit RadarPanel(UIController& parentController);
    ~RadarPanel() override;

    void SetActive(bool on) override;
    void Refresh() override;

private:
    struct Blip {
        InstanceID object;
        RGBAColor color;
        uint32_t shape;
    };
    struct Noise {
        InstanceID object;
        uint8_t value;
    };
    // A blip in the picture.
    struct Mark {
        platform::Point place;
        RGBAColor color;
        uint32_t shape;
        bool isSelected;

        bool operator==(const Mark&) const = default;
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    void OnObjectAppeared(InstanceID id) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void OnNameChanged(WeenieObject& source) override;
    void OnSelectionChanged(WeenieObject&, InstanceID object) override { selected = object; }
    void OnOptionsLoaded(WeenieObject& source) override;
    void OnOptionsChanged(WeenieObject& source) override { OnOptionsLoaded(source); }

    void Rebuild();
    void Add(WeenieObject& object);
    void Drop(InstanceID object);
    float RangeAt(const Position& place) const;

    void Look(const WorldObject& player);
    void TurnRing(const Position& place);
    void ShowCoordinates(const Position& place);
    void DrawMarks() const;
    void Listen(const WorldObject& player);
    void ToggleCoordinates();
    void ShowWhetherOpen(bool isOpen);

    UILink<> field, base, ring, north;
    FourFloatRecord place;    // of the field, on a screen of any size
    bool isRelayout = false;  // it would lose a pixel each time
    std::vector<Blip> blips;
    std::vector<Noise> noises;
    std::vector<Mark> marks;
    InstanceID underMouse = InstanceID::Null, selected = InstanceID::Null;
    float indoorRange = 0, outdoorRange = 0;
    platform::Point center;  // in the picture
    int32_t radius = 0;      // the same
    StringInfo coordinates, tooltip;
    int32_t heading = 0;
    int32_t liveliness = -1;                 // what the music was told last; -1 before that
    double listenTime = 0, listenPause = 2;  // seconds
};
