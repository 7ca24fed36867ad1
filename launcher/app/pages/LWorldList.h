#pragma once

// The worlds that the player can choose, with small signs for how they are. The page is told of the selection by
// messages: launcher_message::EnableNext for an open world, Next when it is activated, and those below.

#include "launcher/app/agent/LAgent.h"
#include "launcher/winlib/TListView.h"

namespace launcher {

namespace list_message {
constexpr uint32_t HasSelection = 0x806D, HasNone = 0x806E;
}

class LWorldList : public TListView {
public:
    LWorldList(TWin* parent, int32_t id);

    // What is selected stays so, where it is still there.
    void Fill(std::vector<LWorldCandidate> worlds);
    // Answers the row, or NoRow. Without regard to case.
    int32_t SelectByName(const std::u16string& name);
    const LWorldCandidate* Selected() const;  // null without one
    // False without one.
    bool ApplySelection(LAgent& agent) const;

    void OnSetup() override;
    bool OnSize(int32_t width, int32_t height, platform::SizeKind kind) override;
    void Draw(TDC& dc) override;
    void OnItemChanged(int32_t row, uint32_t newState, uint32_t oldState) override;
    void OnItemActivated(int32_t row) override;

private:
    // A row's data is its place here, whatever the user sorts by.
    const LWorldCandidate* WorldOf(int32_t row) const;
    static void DrawTextCell(TDC& dc, platform::PixelRect cell, const std::u16string& text);
    void DrawNameCell(TDC& dc, platform::PixelRect cell, const LWorldCandidate& world) const {
        DrawTextCell(dc, cell, world.name);
    }
    void DrawDescriptionCell(TDC& dc, platform::PixelRect cell, const LWorldCandidate& world) const {
        DrawTextCell(dc, cell, world.description);
    }
    void DrawStatusCell(TDC& dc, platform::PixelRect cell, const LWorldCandidate& world) const;
    void Tell(uint32_t message) const { Parent()->Hwnd().Post(message); }

    std::vector<LWorldCandidate> shown;
    bool isFilling = false;
    TIcon open, closed, special, hostile;
};

}  // namespace launcher
