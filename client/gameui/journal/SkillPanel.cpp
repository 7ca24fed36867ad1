/*
 * Names the skill window's elements for SidePanel and gives its field to the tree page.
 */
#include "client/gameui/journal/SkillPanel.h"

namespace {

constexpr SidePanel::Names SkillWindow{UIName("SkillField"), UIName("SkillButton"), UIName("SkillCloseButton")};

}  // namespace

SkillPanel::SkillPanel(UIController& parent) : SidePanel(parent, SkillWindow), skills(*this, Field()) {}
