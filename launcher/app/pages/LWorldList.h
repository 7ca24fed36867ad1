#pragma once

// The worlds that the player can choose, with small signs for how they are.

#include "launcher/app/pages/LCandidateList.h"

namespace launcher {

class LWorldList : public LCandidateList {
public:
    LWorldList(TWin* parent, int32_t id);

    // What is selected stays so, where it is still there.
    void Fill(std::vector<LWorldCandidate> worlds);
    // Answers the row, or NoRow. Without regard to case.
    int32_t SelectByName(const std::u16string& name);
    const LWorldCandidate* Selected() const { return WorldOf(SelectedRow()); }  // null without one

    bool ApplySelection(LAgent& agent) const override;
    platform::Shortcut DescribeShortcut() const override;
    void OnSetup() override;
    bool OnSize(int32_t width, int32_t height, platform::SizeKind kind) override;
    void Draw(TDC& dc) override;

private:
    const LWorldCandidate* WorldOf(int32_t row) const override { return Find(shown, row); }
    static void DrawTextCell(TDC& dc, platform::PixelRect cell, const std::u16string& text);
    void DrawNameCell(TDC& dc, platform::PixelRect cell, const LWorldCandidate& world) const {
        DrawTextCell(dc, cell, world.name);
    }
    void DrawDescriptionCell(TDC& dc, platform::PixelRect cell, const LWorldCandidate& world) const {
        DrawTextCell(dc, cell, world.description);
    }
    void DrawStatusCell(TDC& dc, platform::PixelRect cell, const LWorldCandidate& world) const;

    std::vector<LWorldCandidate> shown;
    TIcon open, closed, special, hostile;
};

}  // namespace launcher
