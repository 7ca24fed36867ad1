#pragma once

// The player's map: of the whole world, or of the land around a place, where the world's sheets are laid side by side.
// It has notes on its places, marks that the game sets, and the player's own, which the map may follow.
//
// Everything on the map is placed when the view changes or a mark comes, and the player's mark when he enters another
// cell.

#include <map>
#include <vector>

#include "client/gameui/common/PlayerListener.h"
#include "client/gameui/common/SidePanel.h"
#include "client/gameui/journal/MapView.h"
#include "client/gameui/journal/OverviewMapPanel.h"
#include "client/scene/sky/GameTime.h"

struct DetailMapEntry;

class NavigationPanel final : public SidePanel, private PlayerListener {
public:
    explicit NavigationPanel(UIController& parent);

    void SetActive(bool on) override;

private:
    static constexpr size_t SheetCount = 4;  // that a view can touch

    // A sign on the map. It goes with the map's window.
    struct Marker {
        UILink<> element;
        InstanceID object = InstanceID::Null;
        uint32_t cell = 0;
    };
    using Markers = std::vector<Marker>;  // the oldest first

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnWorldClick(uint32_t elementId, uintptr_t action);
    void OnLandClick(uint32_t elementId, UIElement* sender, uintptr_t action);

    void OnMarkerAdded(WeenieObject& source, uint32_t kind, InstanceID object, uint32_t cell, DataID icon,
                       const StringInfo& text) override;
    void OnMarkersCleared(WeenieObject& source, uint32_t kind) override;
    void OnMarkerRemoved(WeenieObject& source, uint32_t kind, InstanceID object) override;

    // --- the view ---
    void ShowWorld();
    void ShowAround(int32_t x, int32_t y);
    void Move(int32_t x, int32_t y);
    void SetWholeWorld(bool on);
    void FitWorldPicture();
    void ShowSheet(size_t index, const DetailMapEntry* sheet);
    void SetLocked(bool on);

    // --- what lies on it ---
    Marker MakeMarker(DataID icon, const StringInfo& hint, InstanceID object, uint32_t cell) const;
    void AddNotes(const DetailMapEntry& sheet);
    void Place(const Marker& marker) const;
    void PlaceAll() const;
    void PlaceOn(UIElement& element, int32_t x, int32_t y) const;
    void ShowMarksLarge();
    void Remove(Markers& markers);
    void TellOf(UIElement& sign);
    void Destroy(const Marker& marker);

    // --- the player ---
    void FollowPlayer();
    void PlacePlayer();
    void ShowTime();
    void ShowButtons();

    UIElement *parts = nullptr, *area = nullptr, *world = nullptr, *self = nullptr;
    UIElement *coordinates = nullptr, *note = nullptr;
    UIElement* sheets[SheetCount] = {};
    std::map<uint32_t, Markers> markers;  // by kind
    UILink<> told;                        // the sign of which the window tells

    MapView view;
    bool isWholeWorld = true;
    bool isLocked = false;  // follows the player
    uint32_t playerCell = 0;
    int32_t playerX = 0, playerY = 0;
    bool isPlayerOnMap = false;  // and not in a house or a cave

    bool isChangeDue = false;  // to the other map, with the next frame
    platform::Point clicked;
    GameTime::Date shownDate{.year = -1};

    OverviewMapPanel overview;
};
