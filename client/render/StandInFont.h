#pragma once

// The letters that the program itself carries, for what must be read when the data files have no font to write it with.

#include "client/render/Font.h"

RefHandle<Font> MakeStandInFont();
