#pragma once

// The text from which ScriptAssembler makes the same library again, to the byte. What the library does not name appears
// as a number, and a record for which there are no words as its bytes, at the end.

#include <string>

#include "client/script/OrnLibraryLoader.h"

std::string Disassemble(const OrnLibraryLoader& library);
