#pragma once

#include "client/data/EnumMapper.h"
#include "tools/datamaker/DataMaker.h"

// The members of actions.emp, for sources that name actions. False, after telling it, when it cannot be read.
bool ReadActionNames(DataMaker& maker, EnumMapper& out);
