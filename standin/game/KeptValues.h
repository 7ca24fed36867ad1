#pragma once

// What scripts keep of a character, as text: the values of a PackBuffer in a row.
//
//     purse [ 12 ]
//     name [ text [ "Anna" ] ]
//     options [ GameplayOptionsProfile [ damage_text_range [ 25 ] ] ]
//
// Whole numbers stand there as they are; others behind long, float and double; records by their members, or as bytes
// where nobody has a row for their type.

#include "client/script/PackBuffer.h"
#include "tools/datamaker/RecordText.h"

class OrnInterpreter;

namespace standin {

void WriteValues(OrnInterpreter& machine, PFileNode& block, PackBuffer values);
// What makes no sense is left out.
PackBuffer ReadValues(OrnInterpreter& machine, const PFileNode& block);

// Under a name, in place of what was there.
void KeepValues(OrnInterpreter& machine, PFileNode& all, const PString& name, const PackBuffer& values);
// Empty when there is nothing of that name.
PackBuffer FindValues(OrnInterpreter& machine, const PFileNode& all, const PString& name);

}  // namespace standin
