#pragma once

// A game object's properties as text, for developers and scripts: of its own set, or of all levels below it too.

#include "client/qualities/Qualities.h"

// All properties of one kind. Without a set, the text is a message that says so.
PString DumpProperties(PropertyKind kind, const Qualities* qualities, bool allLevels);
// The descriptions.
PString DumpWeenieDesc(const Qualities* qualities, bool allLevels);
