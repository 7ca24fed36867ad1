#pragma once

// A text for the player, told by where it stands: a token of a string table, or the text itself. Whoever shows it
// renders it in the player's language.

#include <cstdint>

#include "core/PString.h"

struct TextReference {
    uint32_t table = 0;  // the table's key, not the id of its data object
    uint32_t token = 0;  // the hash of the token's name
    wpstring literal;    // counts when there is no token
};
