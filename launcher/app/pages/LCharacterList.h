#pragma once

// The characters with whom the player can go on, each with his world.

#include "launcher/app/pages/LCandidateList.h"

namespace launcher {

class LCharacterList : public LCandidateList {
public:
    using LCandidateList::LCandidateList;

    // What is selected stays so, where it is still there.
    void Fill(std::vector<LCharacterCandidate> characters);
    // Answers the row, or NoRow. Without regard to case.
    int32_t SelectByWorldAndCharacter(const std::u16string& world, const std::u16string& character);
    const LCharacterCandidate* Selected() const { return Find(shown, SelectedRow()); }  // null without one

    bool ApplySelection(LAgent& agent) const override;
    platform::Shortcut DescribeShortcut() const override;
    void OnSetup() override;
    bool OnSize(int32_t width, int32_t height, platform::SizeKind kind) override;

private:
    const LWorldCandidate* WorldOf(int32_t row) const override;

    std::vector<LCharacterCandidate> shown;
};

}  // namespace launcher
