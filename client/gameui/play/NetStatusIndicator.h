#pragma once

// How good the connection is: a sign with a colour for it, a hint with the figures, and for those who want it a small
// graph of what is sent (from above) and received (from below). When the server falls silent for long, or speaks again,
// that is told in words, too.

#include "client/events/GameEventListener.h"
#include "client/net/NetworkListener.h"
#include "client/ui/UIController.h"
#include "core/math/RGBAColor.h"

class SurfaceRect;

// What was sent and received in the last periods, as bytes a second: one column for each.
class NetGraph {
public:
    struct Column {
        uint32_t sent = 0, received = 0;
    };
    struct Colors {
        RGBAColor back, sent, received;
    };

    // One that becomes narrower forgets the oldest; one that becomes wider begins anew.
    void SetWidth(size_t columns);
    void Add(const Column& column);
    void Draw(SurfaceRect& picture, const Colors& colors) const;

private:
    std::vector<Column> history;  // the oldest first
    size_t width = 0;
};

class NetStatusIndicator final : public UIPanelController, private GameEventListener, private NetworkListener {
public:
    NetStatusIndicator(UIController& parentController, UIElement& bar);
    ~NetStatusIndicator() override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnOptionsLoaded(WeenieObject& source) override;
    void OnOptionsChanged(WeenieObject& source) override { OnOptionsLoaded(source); }
    void OnStatistics(const transport::NetStatistics& statistics) override;
    // In bytes a second.
    void ShowFigures(const transport::NetStatistics& statistics, float sent, float received);
    void DrawGraph() const;
    platform::PixelRect GetInside() const;

    UILink<> sign;
    float good, bad, ugly;  // from which delay on, in seconds
    bool hasGraph = false;
    bool isSilent = false;
    NetGraph graph;
};
