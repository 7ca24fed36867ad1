#pragma once

#include "platform/HashPrimeTable.h"

using HashPrimeTable = platform::HashPrimeTable;
