#pragma once

// All panels over the land: a new one is a row here.

#include "client/gameui/common/PanelTable.h"

extern const PanelTable gamePanels;
