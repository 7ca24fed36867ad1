/*
 * Gives SidePanel its three element names; the pages are members, built afterwards.
 */
#include "client/gameui/company/SocialPanel.h"

SocialPanel::SocialPanel(UIController& parent)
    : SidePanel(parent, {UIName("SocialField"), UIName("SocialButton"), UIName("SocialCloseButton")}) {}
