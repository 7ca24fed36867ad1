#pragma once

#include "platform/win/Drawing.h"

// What stands for the program on the desktop: the first letter of its name. Drawn when it is wanted.
platform::DrawHandle MakeProgramIcon();
